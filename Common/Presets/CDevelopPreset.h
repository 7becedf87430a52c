// CDevelopPreset: named develop settings for the whole picture, for one tab or for one group; its type tells which.
#pragma once

#include "Common/PImage/Develop/Settings/DevelopGroupSelection.h"
#include "Common/Presets/CORVPreset.h"

namespace orv {

class CDevelopParams;
class CORVPresetManager;

class CDevelopPreset : public CORVPreset {
public:
    using CORVPreset::CORVPreset;

    static void RegisterClasses(CORVPresetManager& manager); // with the presets that we install

    [[nodiscard]] static std::vector<PresetTypes> GetTabPresetTypes();
    [[nodiscard]] static std::vector<PresetTypes> GetGroupPresetTypes();
    [[nodiscard]] static QString GetKindName(PresetTypes type); // of the tab or group; empty for the whole picture
    [[nodiscard]] static QString GetNameWithKind(const CORVPreset& preset); // “Soft (Tune)”, where several kinds mix
    [[nodiscard]] static PresetTypes GetDevelopPresetTypeByName(const QString& kindName);

    [[nodiscard]] const QString& GetSettingsText() const { return m_settingsText; }
    void SetSettingsText(QString text) { m_settingsText = std::move(text); }
    void SetParams(const CDevelopParams& params, DevelopGroupSelection groups);

    // Changes those of the groups that it holds, and answers which they were.
    DevelopGroupSelection ApplyTo(
        CDevelopParams& params, DevelopGroupSelection groups = DevelopGroupSelection::All()) const;
    [[nodiscard]] bool MatchesParams(
        const CDevelopParams& params, DevelopGroupSelection groups = DevelopGroupSelection::All()) const;

    [[nodiscard]] QJsonObject ToJson() const override;
    PresetResult FromJson(const QJsonObject& root) override;
    PresetResult ImportLegacyPreset(const QString& name) override;
    [[nodiscard]] std::set<PresetFrame> GetShortcutModes() const override;
    [[nodiscard]] QString GetTypeDisplayName() const override;

private:
    QString m_settingsText;
};

} // namespace orv
