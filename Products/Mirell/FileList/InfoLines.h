// The facts that people chose to see: below thumbnails, beside tiles, in tips.
#pragma once

#include "Common/Settings/CFileListOptions.h"
#include "Products/Mirell/FileList/CThumbnailInfoTips.h"

#include <QGuiApplication>

class QWidget;

// What is shown before anybody chose is part of it.
[[nodiscard]] std::vector<orv::CTilesInfo> GetInfoItems(const orv::ITilesPickerOptions& options, orv::ItemView view);

// People choose others. Nothing when they cancel.
[[nodiscard]] std::optional<std::vector<orv::CTilesInfo>> AskForInfoItems(
    QWidget* owner, orv::ItemView view, const std::vector<orv::CTilesInfo>& before);

// File lists and Media mode keep the same settings of tips, each in a group of its own.
template<class Options>
[[nodiscard]] TipChoice ReadTipChoice(const Options& options, const std::vector<orv::CTilesInfo>& items)
{
    const bool withShift = options.showPopupsWithShift && QGuiApplication::keyboardModifiers() & Qt::ShiftModifier;
    TipChoice choice{.isShown = options.showInfoTips || withShift,
        .hidesItself = options.autoHideInfoTips,
        .hasPicture = options.showTipThumbs,
        .hasTexts = options.showTextInfoTips,
        .fields = {}};
    std::ranges::transform(items, std::back_inserter(choice.fields), &orv::CTilesInfo::tag);
    return choice;
}
