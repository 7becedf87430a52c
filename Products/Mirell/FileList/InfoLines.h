// The facts that people chose to see: below thumbnails, beside tiles, in tips.
#pragma once

#include "Common/Settings/CFileListOptions.h"

class QWidget;

// What is shown before anybody chose is part of it.
[[nodiscard]] std::vector<orv::CTilesInfo> GetInfoItems(const orv::CFileListOptions& options, orv::ItemView view);

// People choose others. Nothing when they cancel.
[[nodiscard]] std::optional<std::vector<orv::CTilesInfo>> AskForInfoItems(
    QWidget* owner, orv::ItemView view, const std::vector<orv::CTilesInfo>& before);
