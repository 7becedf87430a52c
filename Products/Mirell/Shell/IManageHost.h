// IManageHost: the Manage window, as its features and the other windows of its group know it.
//
// As an IBrowser it tells the entries of the active pane and what they allow: GetEntries(EntrySource::Selection),
// GetSelectionProperties(). Its GetFrameWnd() has the actions, the status bar and the workers.
#pragma once

#include "Products/Mirell/Chrome/IModeInterface.h"
#include "Products/Mirell/Shell/IBrowser.h"

class CFileListController;
struct FileChanges;
struct ManagePane;

class IManageHost : public IBrowser {
public:
    virtual void OpenStartFolder(const DirEntryRefCountPtr& folder) = 0; // without one: what the last run showed
    virtual void BrowseAndSelectEntry(const DirEntryRefCountPtr& entry) = 0;
    virtual void SwitchTo(AppMode mode) = 0; // with the chosen pictures or, with one or none, all that are shown
    // Around what a person does to files, in any window: a listing that isn't complete is read again afterwards.
    virtual void CancelBrowseForNow() = 0;
    virtual void RunPendingRescan() = 0;

    virtual void AddPane(ManagePane pane) = 0; // from the constructor of a feature
    [[nodiscard]] virtual CFileListController& GetFileList() const = 0;
    [[nodiscard]] virtual DirEntryRefCountPtr GetTargetFolder() const = 0; // the chosen one, else the shown one
    [[nodiscard]] virtual DirEntryRefCountPtr
    GetFolderForNewItems() const = 0; // of the active tree, else the shown one

    // For work on the catalog or on many files, which shows its own progress and returns when it is done. Meanwhile the
    // window lists, scans and watches nothing, and its features rest; afterwards it reads everything again.
    virtual void RunPaused(const std::function<void()>& work) = 0;
    // The same, with no other window of the program open. False: there is one, and the person was told.
    virtual bool RunExclusive(const std::function<void()>& work) = 0;
    // What a job has done, for all windows. This one selects the new files unless the person has gone on since the list
    // told its choice, and brings the catalog up to date.
    virtual void BroadcastFileChanges(const FileChanges& changes, uint64_t choice) = 0;

    [[nodiscard]] virtual bool MayClose() = 0; // asks its features, which may ask the person

protected:
    ~IManageHost() = default;
};
