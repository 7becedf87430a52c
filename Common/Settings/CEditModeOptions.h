// Options of the Edit and Develop modes.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

class CEditModeOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> showEditModeIcons{this, "ShowEditModeIcons", true};
    Option<bool> saveORVCFilesAs16Bits{this, "SaveORVCFilesAs16Bits", false};
    Option<bool> autoSaveChanges{this, "AutoSaveChanges", false};
    Option<bool> dontShowLiquifyActionWarning{this, "DontShowLiquifyActionWarning", false, OnReset::Keep};
    Option<QStringList> pluginFolders{this, "PSPluginPaths", DefaultPluginFolders()};

    [[nodiscard]] static QString GetUserPluginFolder();

private:
    static QStringList DefaultPluginFolders(); // a folder of the person's, and that of the system
};

class CDevelopModeOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> autoSaveDevelopSettings{this, "AutoSaveDevelopSettings", false};
    Option<bool> alwaysGenerateRIPs{this, "AlwaysGenerateRIPs", true};
    Option<bool> enableUndoRedoButtons{this, "EnableUndoRedoButtons", true, OnReset::Keep};

    void SetDefaults() override;
    [[nodiscard]] bool SavesAtEnd() const override { return false; }
};

} // namespace orv
