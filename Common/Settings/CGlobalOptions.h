// CGlobalOptions: settings that belong to no window. The application has the only one, behind a lock, and saves it.
#pragma once

#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKeyMonitor.h"

namespace orv {

// The folder of the user's action scripts. Other programs and windows may change it at any time.
class CActionsOptions {
public:
    using Callback = std::function<void(const QString& folder)>; // on a thread of its own

    CActionsOptions();
    ~CActionsOptions() { m_monitor.Stop(); }

    [[nodiscard]] QString GetActionsPath() const;
    void SetActionsPath(const QString& folder); // stores it at once
    void OnChangedElsewhere(Callback callback);

private:
    void LookAgain();

    mutable std::mutex m_lock; // guards the three below
    const RegKey m_key;
    QString m_path;
    Callback m_callback;
    RegKeyMonitor m_monitor;
};

// The catalog that all programs work with: its path without extension. Looks it up anew each time.
[[nodiscard]] QString GetCurrentCatalogPath();

class CGlobalOptions : public COptionsTemplate {
public:
    explicit CGlobalOptions(const QString& keyPath = QString::fromUtf16(ApplicationKeyPath));

    Option<bool> runInTray{this, "RunInTray", false};
    Option<bool> showTrayIcon{this, "ShowTrayIcon", false};
    Option<bool> runOnStartup{this, "RunOnStartup", false}; // whenever the user logs in; the desktop knows it too
    Option<bool> useExceptionFilter{this, "UseExceptionFilter", true};
    Option<QString> dbFile{this, "DBFile"};                   // descriptor of the open catalog; see SetDBFile()
    Option<QString> dataFolder{this, "DataFolder"};           // of the home in which that was stored
    Option<QStringList> dbFileHistory{this, "DBFileHistory"}; // the newest last
    Option<bool> showStartupWizard{this, "ShowStartupWizard", true};

    CActionsOptions actions;

    enum class Store { Now, Later };
    void SetDBFile(const QString& path, Store store); // and makes it the newest of the history

    [[nodiscard]] static QString GetSavedSearchesFolder();
    [[nodiscard]] static QString GetMetadataPresetsFolder();

    void Load() override;
    void Save() override;
    void SetDefaults() override { } // "restore defaults" leaves these alone

private:
    bool m_startsAtLogin = false; // as far as we know
};

} // namespace orv
