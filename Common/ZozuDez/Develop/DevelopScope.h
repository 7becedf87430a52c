// What can be done with the settings of a group, a tab or the whole picture at once: presets, copy, paste, reset.
#pragma once

#include "Common/PImage/Develop/Settings/CDevelopParams.h"
#include "Common/Presets/CORVPreset.h"
#include "Common/ZozuDez/Develop/DevelopGroupTable.h"

#include <optional>

class QMenu;
class QWidget;

namespace orv {

class CDevelopPreview;
class CDevelopSession;

struct DevelopScope {
    QString title; // empty: the whole picture
    CORVPreset::PresetTypes presets = CORVPreset::PRESET_DEVELOP_GLOBAL;
    DevelopGroupSelection groups = DevelopGroupSelection::All();
    bool hasRawDefault = false; // the person may say how RAW files start
};

void ShowScopeMenu(CDevelopPreview& preview, const DevelopScope& scope, QWidget* below);
// As one step. False when the text holds nothing of these groups.
bool ApplyDevelopText(CDevelopPreview& preview, const QString& text, DevelopGroupSelection groups, const QString& name);
void ApplyDevelopPreset(CDevelopPreview& preview, const PresetPtr& preset);
// For the whole picture, saving and copying ask which groups are meant. Answers a preset that is new.
PresetPtr SaveDevelopPreset(CDevelopPreview& preview, const DevelopScope& scope, QWidget* owner);
void ResetScope(CDevelopSession& session, const DevelopScope& scope);

// Copied settings travel as their text, so all windows and runs of the program understand them.
void CopyDevelopSettings(const CDevelopParams& params, DevelopGroupSelection groups);
[[nodiscard]] bool HasCopiedDevelopSettings();
[[nodiscard]] QString GetCopiedDevelopSettings(); // empty without any
// Offers those, or what was copied last. Nothing: cancelled.
[[nodiscard]] std::optional<DevelopGroupSelection> AskWhatToCopy(
    QWidget* owner, std::optional<DevelopGroupSelection> selected = {});

void CopyScope(CDevelopPreview& preview, const DevelopScope& scope, QWidget* owner);
void PasteScope(CDevelopPreview& preview, const DevelopScope& scope);

// Those of the picture that was saved last, for the next one.
void RememberLastUsedSettings(
    const CDevelopParams& params, DevelopGroupSelection groups = ~GetTabGroups(DevelopTab::Repair));
[[nodiscard]] QString GetLastUsedSettings();
void ApplyLastUsedSettings(CDevelopPreview& preview, const DevelopScope& scope);

} // namespace orv
