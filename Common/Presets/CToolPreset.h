// CToolPreset: the settings of a tool under a name. Any class can be such settings that has
//
//     [[nodiscard]] QJsonObject ToJson() const;
//     orv::PresetResult FromJson(const QJsonObject& own);              // a failure changes nothing
//
// JsonFields.h writes these two. The tool declares its presets once, in its Join function:
//
//     RegisterToolPresets<CNewImageParams>({CORVPreset::PRESET_NEW_IMAGE, u"NewImage"_s});
//
// and its window has a MakePresetControl (UIControls/Presets/ToolPresets.h).
#pragma once

#include "Common/Presets/CORVPreset.h"
#include "Common/Presets/CORVPresetManager.h"

namespace orv {

struct ToolPresetKind {
    CORVPreset::PresetTypes type;
    QString key;                        // of the settings in the preset's file
    std::set<PresetFrame> frames = {};  // the windows in which each preset is a command
    QString (*displayName)() = nullptr; // of a preset of this kind: for choosing keys
};

class CToolPreset final : public CORVPreset {
public:
    using Check = PresetResult (*)(const QJsonObject& own);
    CToolPreset(const ToolPresetKind& kind, Check check)
        : CORVPreset(kind.type)
        , m_kind(kind)
        , m_check(check)
    {
    }

    [[nodiscard]] const QJsonObject& GetValues() const { return m_values; }
    PresetResult SetValues(const QJsonObject& values);
    template<class Settings>
    [[nodiscard]] Settings Get() const
    {
        Settings settings;
        static_cast<void>(settings.FromJson(m_values)); // checked when they came
        return settings;
    }

    [[nodiscard]] QJsonObject ToJson() const override;
    PresetResult FromJson(const QJsonObject& root) override;
    [[nodiscard]] std::set<PresetFrame> GetShortcutModes() const override { return m_kind.frames; }
    [[nodiscard]] QString GetTypeDisplayName() const override;

private:
    const ToolPresetKind m_kind;
    const Check m_check;
    QJsonObject m_values;
};

template<class Settings>
void RegisterToolPresets(const ToolPresetKind& kind, CORVPresetManager& manager = CORVPresetManager::Instance())
{
    const auto create = [kind] {
        return std::make_shared<CToolPreset>(kind, [](const QJsonObject& own) { return Settings().FromJson(own); });
    };
    manager.RegisterClass(kind.type, {.create = create, .hasBuiltInPreset = false}); // windows have their own defaults
}

} // namespace orv
