// CViewerListing: the pictures that the View window goes through, the current one, and the watch over its folder.
//
// Whatever takes the current picture away passes one gate, Leave, before anything changes. The sub-mode may be busy
// or ask the person, so such a call may be done at once, later or never: what depends on it goes into its `then`.
#pragma once

#include "Common/Catalog/Folders/CFolderWatch.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/SubModes/CPlayOrder.h"
#include "Products/Mirell/SubModes/IViewerSubMode.h"

#include <QScopedValueRollback>

class CViewerListing : public QObject {
    Q_OBJECT
public:
    using Then = std::function<void()>;

    explicit CViewerListing(CDataManager& dataManager);
    ~CViewerListing() override;

    [[nodiscard]] const CDirRefTable& GetEntries() const { return m_entries; }
    [[nodiscard]] int GetCount() const { return m_entries.GetCount(); }
    [[nodiscard]] int GetCurrentIndex() const { return m_index; }
    [[nodiscard]] DirEntryRefCountPtr GetCurrent() const { return m_entries.GetAt(m_index); }
    [[nodiscard]] bool IsCurrentGone() const { return m_isCurrentGone; } // its file; it stays until the person goes on
    [[nodiscard]] DirEntryRefCountPtr GetCurrentFile() const;            // empty when it is gone
    // Another one that GoTo was asked for, while the sub-mode is busy or asks.
    [[nodiscard]] const DirEntryRefCountPtr& GetWanted() const { return m_wanted; }
    [[nodiscard]] const DirEntryRefCountPtr& GetFolder() const { return m_folder; } // that is watched
    [[nodiscard]] StepKind GetDirection() const { return m_direction; }             // in which the person moves
    [[nodiscard]] CPlayOrder& Order() { return m_order; }
    // Where so many steps lead, passing over what the sub-mode can't open; -1: nowhere.
    [[nodiscard]] int FindNeighbour(int steps) const;
    // Of the current picture, for the next sub-mode.
    [[nodiscard]] int GetPage() const { return m_page; }
    void SetPage(int page) { m_page = page; }

    // The gate. While the sub-mode is busy the newest wish waits; while it asks, others are dropped. What `then` does
    // with the listing or the mode needs no second answer.
    void Leave(LeaveReason reason, Then then, const DirEntryRefCountPtr& wanted = {});
    void SetSubMode(IViewerSubMode* subMode) { m_pSubMode = subMode; }
    // As long as the answer lives, every wish to leave is dropped: for work that waits in an event loop of its own.
    [[nodiscard]] QScopedValueRollback<bool> Stay() { return QScopedValueRollback(m_isStaying, true); }

    // Through the gate.
    void GoTo(int index, Then then = {});
    bool Step(int direction); // by the person; false: there is none
    void Open(const CDirRefTable& entries, int index);
    enum class Placement { Replace, BeforeCurrent, AfterCurrent };
    bool OpenFiles(const QStringList& paths, Placement placement); // false: none of them is a picture or a film
    void AddFiles(const CDirRefTable& files, Placement placement);
    void RemoveCurrent(Then then = {}); // the next one takes its place
    void Clear(Then then = {});
    // `remove` deletes the file and calls `ended` whatever came of it. The entry goes when the news comes.
    void DeleteCurrent(std::function<void(const DirEntryRefCountPtr& entry, Then ended)> remove);

    // What is open stays open.
    void Complete(const CDirRefTable& entries);    // nothing happens unless it is among them and some are new
    void ShowWholeFolder();                        // adds the others of its folder, also those that come later
    void Insert(const DirEntryRefCountPtr& entry); // behind it, unless it is listed
    // These in this order, the current one among them. From now on it follows no folder by itself.
    void Rearrange(const CDirRefTable& entries);
    void Adopt(const DirEntryRefCountPtr& saved); // it was saved as this one, which is the current one from now on

    // News; those of the folder come by themselves.
    void OnDeleted(const CDirRefTable& entries);
    void OnRenamed(const DirEntryRefCountPtr& entry);
    void OnFilesChanged(const CDirRefTable& entries);

Q_SIGNALS:
    void Replaced(); // by other pictures, or by none
    void EntriesChanged();
    void Stepped();
    void LoadWanted(); // for CSubModes; before CurrentChanged
    void CurrentChanged();
    void CurrentGoneChanged();
    void WantedChanged();
    void CurrentDeleted(bool wasWanted);            // after it was removed; wanted: by DeleteCurrent
    void FilesChanged(const CDirRefTable& entries); // their pixels too
    void Renamed(const DirEntryRefCountPtr& entry);
    void ValuesChanged(const CDirRefTable& entries); // what people say about them; the window tells

private:
    void Pass(const Then& then);
    void SetWanted(const DirEntryRefCountPtr& entry);
    void SetEntries(const CDirRefTable& entries, int index);
    void Replace(const CDirRefTable& entries, int index);
    void MoveTo(int index);
    void DropCurrent();
    void SetGone(bool isGone);
    void WatchCurrentFolder();
    void OnFolderChanged(const FolderChanges& changes);

    CDataManager& m_dataManager;
    CDirRefTable m_entries;
    int m_index = -1, m_page = 0;
    bool m_showsWholeFolder = false;
    bool m_isOwn = false; // the person has added or taken out files: it follows no folder any more
    bool m_isCurrentGone = false;
    CPlayOrder m_order;
    StepKind m_direction = StepKind::Next;

    IViewerSubMode* m_pSubMode = nullptr;
    int m_wish = 0; // counts them; only the newest is carried out
    bool m_isAsking = false, m_isPassing = false, m_isStaying = false, m_isEnding = false;
    DirEntryRefCountPtr m_wanted;
    DirEntryRefCountPtr m_beingDeleted; // the sub-mode has agreed

    DirEntryRefCountPtr m_folder;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
    CFolderWatch m_watch; // last: its thread ends first
};
