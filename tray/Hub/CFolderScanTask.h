// CFolderScanTask: has the chosen folders catalogued one by one: those that have changed, then those that were never
// read, then now and then the others, for what nobody was told of.
//
// It looks at the disk only when the person has gone, and from then on hears what happens there. The hub's thread
// alone.
#pragma once

#include "Common/Settings/CScannerOptions.h"
#include "tray/Hub/CFolderMonitor.h"
#include "tray/Hub/CTovrinTask.h"
#include "tray/Hub/IIndexerControl.h"

#include <map>
#include <stop_token>

class CFolderScanTask : public CTovrinTask {
public:
    // The callback comes on a thread of its own.
    CFolderScanTask(IIndexerControl& indexer, CFolderMonitor::Callback folderChanged);
    ~CFolderScanTask() override { Save(); }

    [[nodiscard]] bool IsEnabled() const { return m_isEnabled; }
    [[nodiscard]] int GetIdleMinutes() const { return m_idleMinutes; }

    void PrepareForIdle(const std::stop_token& busy); // finds what has changed meanwhile
    bool QueryTaskToRun() override;
    bool LaunchTask() override;
    void UpdateOptionsFromMirell() override;

    void OnFolderChanged(const CFolderMonitor::Change& change);
    void OnFolderDone(const orv::FolderScanRecord& result, bool isComplete);
    void Save(); // which folders are done

private:
    struct Folder {
        orv::FileTime modified{}; // as the disk has it
        orv::FileTime changed{};  // when we heard of it
        orv::FileTime scanned{};
        int32_t failures = 0; // since the last change
        orv::FileTime failed{};
    };
    using Folders = std::map<QString, Folder>;

    void Load();
    void Visit(const QString& path, bool withSubfolders, Folders& found, const std::stop_token& quit);
    [[nodiscard]] Folders::const_iterator FindNext() const;

    IIndexerControl& m_indexer;
    QString m_catalog;
    std::vector<orv::ScannerFolder> m_chosen;
    bool m_isEnabled = false;
    int m_idleMinutes = 10;

    Folders m_folders;
    bool m_isOutdated = true; // folders may have come or gone
    bool m_isSaved = true;
    std::stop_token m_busy;
    CFolderMonitor m_monitor; // last
};
