// CScannerOptions and CCrawlerOptions: which folders are catalogued, by hand and in the background.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

struct ScannerFolder {
    ItemId folder;
    bool rescan = false;
    bool subFolders = true;

    bool operator==(const ScannerFolder&) const = default;
};

class CScannerOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> buildThumbnails{this, "scanner-buildthumb", true};
    Option<bool> includeArchives{this, "scanner-includearchives", false};
    Option<bool> importOrganizerInfo{this, "scanner-importorginfo", true};
    Option<bool> importFaceData{this, "scanner-importfacedata", true};
    Option<bool> createRip{this, "scanner-createrip", false};
    Option<int> scanFileType{this, "scanner-scanfiletype", 0};
    std::vector<ScannerFolder> folders;

    void Load() override;
    void Save() override;
    void SetDefaults() override { }

private:
    OwnValues m_folders{this, folders};
};

// Its values are kept for each catalog: their names begin with the catalog's path without extension.
class CCrawlerOptions : public COptionsTemplate {
public:
    explicit CCrawlerOptions(const QString& keyPath)
        : COptionsTemplate(keyPath)
        , m_catalog(s_catalogName)
    {
    }

    static constexpr QLatin1StringView TrayIconSetting{"HubShowTrayIcon"};
    bool showTrayIcon = true;
    bool scanImagesOnly = true;
    bool enabled = true;
    bool setDefaultScanFolder = true;
    int idleTimeMinutes = 5;
    std::vector<ScannerFolder> folders;

    // The chosen ones; the Pictures folder with all below it as long as nobody has chosen any.
    [[nodiscard]] std::vector<ScannerFolder> GetFolders() const;

    // The tray companion changes this one too: asks the store and keeps the answer.
    bool LoadTrayIconSetting();

    void Load() override;
    void Save() override;
    void SetDefaults() override { }

    static void SetCatalogName(const QString& name) { s_catalogName = name; } // when a catalog is opened

private:
    [[nodiscard]] QString ValueName(const char* name) const;

    static inline QString s_catalogName;
    QString m_catalog;
    OwnValues m_switches{this, scanImagesOnly, enabled, setDefaultScanFolder, idleTimeMinutes};
    OwnValues m_folders{this, folders};
};

} // namespace orv
