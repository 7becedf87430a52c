// The presets of a tool (CToolPreset) in its window.
#pragma once

#include "Common/Presets/CToolPreset.h"
#include "Common/UIControls/Presets/CPresetControl.h"

#include <QJsonDocument>

[[nodiscard]] std::unique_ptr<IPresetStore> MakeToolPresetStore(
    orv::CORVPreset::PresetTypes type, orv::CORVPresetManager& manager = orv::CORVPresetManager::Instance());

// `values` are those of the window; `show` is called when a preset has changed them. The window calls
// RefreshModifiedMark when a person has, and StoreLastUsed when they agree to its values.
template<class Settings>
CPresetControl* MakePresetControl(orv::CORVPreset::PresetTypes type, Settings& values, std::function<void()> show,
    const Settings& defaults = Settings())
{
    const auto read
        = [&values] { return QString::fromUtf8(QJsonDocument(values.ToJson()).toJson(QJsonDocument::Compact)); };
    const auto apply = [&values, show = std::move(show), defaults](const QString& text) {
        if (text.isEmpty())
            values = defaults;
        else if (!Succeeded(values.FromJson(QJsonDocument::fromJson(text.toUtf8()).object())))
            return false;
        show();
        return true;
    };
    return new CPresetControl(MakeToolPresetStore(type), {read, apply});
}
