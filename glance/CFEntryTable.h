// CFEntryTable: the pictures of the folder that the small viewer is in, by name, and which of them is shown.
//
// At first it knows only the picture that was opened; a worker lists the folder meanwhile, and again when files come
// and go. The current picture stays current when its file vanishes, and steps go on from its place. User-interface
// thread only.
#pragma once

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CFolderWatch.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

class CFEntryTable : public QObject {
    Q_OBJECT
public:
    CFEntryTable();
    ~CFEntryTable() override;

    void Open(const QString& path);
    void Close();
    void SetCurrent(int index);
    void Remove(const DirEntryRefCountPtr& entry); // we have deleted it
    void RefreshFolder();

    [[nodiscard]] CDataManager& GetDataManager() { return m_dataManager; }
    [[nodiscard]] const DirEntryRefCountPtr& GetCurrent() const { return m_current; }
    [[nodiscard]] bool IsCurrentGone() const { return m_current && GetAt(m_index) != m_current; }
    [[nodiscard]] int GetIndex() const { return m_index; }
    [[nodiscard]] int GetIndexAfter(int steps) const; // may lie outside
    [[nodiscard]] int GetCount() const { return m_entries.GetCount(); }
    [[nodiscard]] DirEntryRefCountPtr GetAt(int index) const { return m_entries.GetAt(index); } // empty outside
    [[nodiscard]] int Find(const DirEntryRefCountPtr& entry) const { return m_entries.Find(entry); }
    [[nodiscard]] bool IsListed() const { return m_isListed; }

Q_SIGNALS:
    void Listed();
    void FileChanged(const DirEntryRefCountPtr& entry); // its content or its name

private:
    void OnChanges(const FolderChanges& changes);
    void Take(CDirRefTable entries, int index);

    CDataManager m_dataManager{{}}; // without a catalog
    DirEntryRefCountPtr m_folder, m_current;
    CDirRefTable m_entries;
    int m_index = 0; // of a current picture that is gone: of the one behind it
    bool m_isListed = false;
    bool m_isListing = false, m_listsAgain = false;
    int m_openCount = 0;

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
    CFolderWatch m_watch;
};
