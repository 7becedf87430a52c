#include "Products/Mirell/SubModes/CViewerListing.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/SilentDisks.h"
#include "Products/Mirell/Start/EndSignals.h"
#include "Products/Mirell/SubModes/FolderPictures.h"

#include <QPointer>
#include <QTimer>

#include <unordered_set>

using namespace Qt::StringLiterals;

CViewerListing::CViewerListing(CDataManager& dataManager)
    : m_dataManager(dataManager)
    , m_watch(dataManager, [this, port = m_port](const FolderChanges& changes) {
        port.Post([this, changes] { OnFolderChanged(changes); });
    })
{
}

CViewerListing::~CViewerListing()
{
    m_port.Close();
}

DirEntryRefCountPtr CViewerListing::GetCurrentFile() const
{
    return m_isCurrentGone ? DirEntryRefCountPtr() : GetCurrent();
}

// ---- The gate

void CViewerListing::Leave(LeaveReason reason, Then then, const DirEntryRefCountPtr& wanted)
{
    if (m_isPassing || !m_pSubMode)
        return then();
    const bool ends = reason == LeaveReason::EndOfProgram;
    if (m_isEnding || (!ends && (m_isAsking || m_isStaying)))
        return;
    if (m_isStaying) // a save whose progress isn't shown yet: the window must outlive it
        return QTimer::singleShot(10, this,
            [=, self = QPointer(this)] { DismissDialogsThen([=] { self ? self->Leave(reason, then) : void(); }); });
    m_isEnding = ends;
    const auto isWanted = [self = QPointer(this), wish = ++m_wish] { return self && self->m_wish == wish; };
    SetWanted(wanted);
    m_pSubMode->WhenIdle([=, this] {
        if (!isWanted())
            return;
        if (!m_pSubMode)
            return SetWanted({});
        m_isAsking = true;
        m_pSubMode->ConfirmLeave(reason, [=, this](bool agrees) {
            if (!isWanted())
                return;
            m_isAsking = false;
            SetWanted({});
            if (agrees && reason == LeaveReason::Delete)
                then(); // asks a question of its own, behind which the gate must be shut
            else if (agrees || ends)
                Pass(then);
        });
    });
}

void CViewerListing::Pass(const Then& then)
{
    const QScopedValueRollback passing(m_isPassing, true);
    then();
}

void CViewerListing::SetWanted(const DirEntryRefCountPtr& entry)
{
    if (std::exchange(m_wanted, entry) != entry)
        Q_EMIT WantedChanged();
}

void CViewerListing::GoTo(int index, Then then)
{
    const DirEntryRefCountPtr entry = m_entries.GetAt(index);
    if (!entry)
        return;
    if (index == m_index) {
        if (m_wanted && !m_isAsking) { // the person has come back before it could go
            ++m_wish;
            SetWanted({});
        }
        return then ? then() : void();
    }
    const auto go = [=, this] {
        const int now = m_entries.GetAt(index) == entry ? index : m_entries.Find(entry); // files come and go meanwhile
        if (now < 0 || now == m_index)
            return;
        MoveTo(now);
        if (then)
            m_port.Post(then); // it may ask questions, and the new picture isn't free to go
    };
    Leave(LeaveReason::OtherPicture, go, entry);
}

int CViewerListing::FindNeighbour(int steps) const
{
    // One step goes on, a leap to an end comes back.
    const int onward = (steps > 0) == (std::abs(steps) == 1) ? 1 : -1;
    for (int index = m_index + steps; index != m_index && m_entries.GetAt(index); index += onward)
        if (!m_pSubMode || m_pSubMode->CanOpen(m_entries[index]))
            return index;
    return -1;
}

bool CViewerListing::Step(int direction)
{
    const int index = FindNeighbour(direction);
    if (index < 0)
        return false;
    Q_EMIT Stepped();
    GoTo(index);
    return true;
}

void CViewerListing::Open(const CDirRefTable& entries, int index)
{
    Leave(LeaveReason::OtherListing, [=, this] { Replace(entries, std::max(index, 0)); });
}

bool CViewerListing::OpenFiles(const QStringList& paths, Placement placement)
{
    CDirRefTable files;
    for (const QString& path : paths)
        if (const auto entry = m_dataManager.GetEntryForPath(path); entry && (entry->IsImage() || entry->IsMedia()))
            files.Add(entry);
    if (files.IsEmpty())
        return false;
    AddFiles(files, placement);
    return true;
}

void CViewerListing::AddFiles(const CDirRefTable& files, Placement placement)
{
    Leave(LeaveReason::OtherListing, [=, this] {
        if (placement == Placement::Replace || m_entries.IsEmpty()) {
            Replace(files, 0);
        } else {
            CDirRefTable::Entries all(m_entries.begin(), m_entries.end());
            const CDirRefTable added = CDirRefTable(m_entries).MergeNew(files);
            const bool isBefore = placement == Placement::BeforeCurrent;
            all.insert(all.begin() + m_index + !isBefore, added.begin(), added.end());
            SetEntries(CDirRefTable(std::move(all)), m_index + (isBefore ? added.GetCount() : 0));
            GoTo(m_entries.Find(files[0]));
        }
        m_isOwn = true;
    });
}

void CViewerListing::RemoveCurrent(Then then)
{
    if (!GetCurrent())
        return;
    Leave(LeaveReason::Removed, [=, this] {
        m_isOwn = true;
        DropCurrent();
        if (then)
            then();
    });
}

void CViewerListing::Clear(Then then)
{
    Leave(LeaveReason::Removed, [=, this] {
        Replace({}, -1);
        if (then)
            then();
    });
}

void CViewerListing::DeleteCurrent(std::function<void(const DirEntryRefCountPtr&, Then)> remove)
{
    Leave(LeaveReason::Delete, [=, this] {
        const DirEntryRefCountPtr entry = m_beingDeleted = GetCurrent();
        remove(entry, [self = QPointer(this), entry] {
            if (self && self->m_beingDeleted == entry)
                self->m_beingDeleted = {};
        });
    });
}

// ---- Behind the gate

void CViewerListing::SetEntries(const CDirRefTable& entries, int index)
{
    m_entries = entries;
    m_index = index;
    m_order.SetCount(entries.GetCount());
    Q_EMIT EntriesChanged();
}

void CViewerListing::Replace(const CDirRefTable& entries, int index)
{
    m_showsWholeFolder = m_isOwn = m_isCurrentGone = false;
    m_threads.QuitAll(false);
    m_folder = {};
    m_watch.WatchSoon({});
    Q_EMIT Replaced();
    SetEntries(entries, -1);
    MoveTo(std::min(index, GetCount() - 1));
}

void CViewerListing::MoveTo(int index)
{
    const bool goesBack = index < m_index ? index > 0 : index == GetCount() - 1;
    m_direction = goesBack ? StepKind::Previous : StepKind::Next;
    if (std::exchange(m_isCurrentGone, false)) { // its turn is over
        CDirRefTable rest = m_entries;
        rest.RemoveAt(m_index);
        index -= index > m_index;
        SetEntries(rest, -1);
    }
    m_index = index;
    m_page = 0;
    WatchCurrentFolder();
    Q_EMIT LoadWanted();
    Q_EMIT CurrentChanged();
}

void CViewerListing::DropCurrent()
{
    CDirRefTable rest = m_entries;
    rest.RemoveAt(m_index);
    int next = FindNeighbour(1) - 1; // in Edit no film, which would lead out of it
    if (next < 0)
        next = FindNeighbour(-1);
    if (next < 0)
        next = std::min(m_index, rest.GetCount() - 1);
    m_isCurrentGone = false;
    SetEntries(rest, -1);
    MoveTo(next);
}

// ---- Around the current one

void CViewerListing::Complete(const CDirRefTable& entries)
{
    const int index = entries.Find(GetCurrent());
    if (index >= 0 && !m_isOwn && !CDirRefTable(m_entries).MergeNew(entries).IsEmpty())
        SetEntries(entries, index);
}

void CViewerListing::ShowWholeFolder()
{
    const DirEntryRefCountPtr folder = GetCurrent() ? GetCurrent()->GetParent() : DirEntryRefCountPtr();
    if (!folder)
        return;
    m_showsWholeFolder = true;
    m_threads.QuitAll(false);
    m_threads.Start(
        u"Folder pictures"_s, [this, port = m_port, path = folder->GetPath()](orv::CThreadStore::CQuitThread& quit) {
            const std::stop_token stop = quit.GetStopToken();
            if (!orv::WaitForDisk(path, stop))
                return;
            const CDirRefTable pictures = ListFolderPictures(m_dataManager, path, stop);
            port.Post([this, pictures, stop] {
                if (!stop.stop_requested())
                    Complete(pictures);
            });
        });
}

void CViewerListing::Insert(const DirEntryRefCountPtr& entry)
{
    if (m_entries.Find(entry) >= 0)
        return;
    m_isOwn |= entry->GetParent() != m_folder; // else that folder's news would replace the listing
    CDirRefTable entries = m_entries;
    entries.InsertAt(m_index + 1, entry);
    SetEntries(entries, m_index);
}

void CViewerListing::Rearrange(const CDirRefTable& entries)
{
    const int index = entries.Find(GetCurrent());
    if (index < 0)
        return;
    m_isOwn = true;
    SetEntries(entries, index);
}

void CViewerListing::Adopt(const DirEntryRefCountPtr& saved)
{
    Insert(saved);
    CDirRefTable entries = m_entries;
    if (std::exchange(m_isCurrentGone, false) && saved != GetCurrent())
        entries.RemoveAt(m_index);
    SetEntries(entries, entries.Find(saved));
    WatchCurrentFolder();
    Q_EMIT CurrentChanged();
}

// ---- News

void CViewerListing::OnDeleted(const CDirRefTable& entries)
{
    std::unordered_set<uint32_t> deleted;
    for (const auto& entry : entries)
        deleted.insert(entry->GetUniqueID());
    const DirEntryRefCountPtr current = GetCurrent();
    const CDirRefTable rest = m_entries.Filter(
        [&](const IDirEntry& entry) { return entry.IsSameEntry(current) || !deleted.contains(entry.GetUniqueID()); });
    if (rest.GetCount() != GetCount())
        SetEntries(rest, rest.Find(current));
    if (!current || !deleted.contains(current->GetUniqueID()))
        return;

    const bool wasWanted = m_beingDeleted == current;
    const Then drop = [=, this] {
        if (GetCurrent() != current)
            return;
        DropCurrent();
        Q_EMIT CurrentDeleted(wasWanted);
    };
    wasWanted ? Pass(drop) : Leave(LeaveReason::FileGone, drop);
    if (GetCurrent() == current)
        SetGone(true);
}

void CViewerListing::OnRenamed(const DirEntryRefCountPtr& entry)
{
    if (entry == GetCurrent()) {
        SetGone(false);
        WatchCurrentFolder();
        if (m_pSubMode)
            m_pSubMode->FileChanged(FileChange::Name);
    }
    Q_EMIT Renamed(entry);
}

void CViewerListing::OnFilesChanged(const CDirRefTable& entries)
{
    Q_EMIT FilesChanged(entries);
    if (entries.Find(GetCurrent()) < 0)
        return;
    SetGone(false); // it may be back
    if (m_pSubMode)
        m_pSubMode->FileChanged(FileChange::Content);
}

void CViewerListing::SetGone(bool isGone)
{
    if (std::exchange(m_isCurrentGone, isGone) == isGone)
        return;
    if (isGone && m_pSubMode)
        m_pSubMode->FileChanged(FileChange::Gone);
    Q_EMIT CurrentGoneChanged();
}

void CViewerListing::WatchCurrentFolder()
{
    const DirEntryRefCountPtr current = GetCurrent();
    if (!current || current->GetParent() == m_folder)
        return;
    m_folder = current->GetParent();
    m_watch.WatchSoon(CDirRefTable({m_folder}));
}

void CViewerListing::OnFolderChanged(const FolderChanges& changes)
{
    CDirRefTable changed = changes.changed;
    changed.AppendTable(changes.added); // also a file that was put in another one's place
    changed.IntersectWith(m_entries);
    if (!changed.IsEmpty())
        OnFilesChanged(changed);
    for (const DirEntryRefCountPtr& entry : changes.renamed)
        OnRenamed(entry);
    const DirEntryRefCountPtr current = GetCurrent();
    if (current && (changes.removed.Find(current) >= 0 || (changes.isGone && changes.folder == current->GetParent())))
        SetGone(true);
    if (!changes.removed.IsEmpty())
        OnDeleted(changes.removed.Filter([&](const IDirEntry& entry) { return !entry.IsSameEntry(current); }));
    // A download becomes a picture by its last name.
    if (m_showsWholeFolder && (changes.lookAgain || !changes.added.IsEmpty() || !changes.renamed.IsEmpty()))
        ShowWholeFolder();
}
