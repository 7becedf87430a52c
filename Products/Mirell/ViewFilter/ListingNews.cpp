// What happens to the files that are shown: the scan reads them, the person and other programs change them.
#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/HostSettings.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/Files.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CTypingAhead.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/ViewFilter/CListing.h"
#include "Products/Mirell/ViewFilter/FileTypeFilter.h"

#include <QSet>

namespace {

constexpr int s_quietScanMs = 2000; // a short scan isn't worth a word

// What other programs say about pictures that they leave alone stands beside them.
CDirRefTable FindPicturesOfSidecars(const FolderChanges& changes, CDataManager& dataManager)
{
    QSet<QString> sidecars;
    for (const CDirRefTable* entries : {&changes.added, &changes.changed, &changes.removed, &changes.renamed})
        for (const DirEntryRefCountPtr& entry : *entries)
            if (entry->IsXmpFile())
                sidecars.insert(entry->GetPath());
    CDirRefTable pictures;
    if (sidecars.isEmpty())
        return pictures;
    const QString folder = changes.folder->GetPath();
    for (orv::CFolderReader reader(folder); reader.Next();) {
        const QString path = orv::PathCombine(folder, reader.Name());
        if (!sidecars.contains(path)
            && (sidecars.contains(SidecarPathFor(path)) || sidecars.contains(path + QStringLiteral(".xmp"))))
            pictures.Add(dataManager.GetEntryForPath(path));
    }
    return pictures;
}

} // namespace

void CListing::TakeNews()
{
    OnMsg<EntriesScannedMsg>([this](EntriesScannedMsg& message) {
        IFileList* const list = m_browser.GetFileListController();
        if (!list || message.job != m_job)
            return;
        if (message.haveBetterThumbnails)
            list->RedrawEntries(message.entries, IFileList::Picture::Better);
        else if (message.entries.Find(list->GetFocusedItem()) >= 0)
            m_browser.OnDirEntriesChanged(message.entries); // the panes show what the catalog knew of it before
        else
            list->RedrawEntries(message.entries);
    });
    OnMsg<ScanProgressMsg>([this](ScanProgressMsg& message) {
        if (message.job != m_job || m_job->GetScanToken().stop_requested() || m_scanTime.elapsed() <= s_quietScanMs)
            return;
        if (!m_scanProgress)
            m_scanProgress = new CMirellStatusBarAnimation(m_browser.GetFrameWnd()->StatusBar(), [this] {
                if (m_job)
                    m_job->CancelScan();
                EndScan(); // what was read until now may belong into the list
            });
        const QString text = orv::Str(123004, "Reading the pictures");
        m_scanProgress->SetProgress(text, message.done, message.total);
        if (IFileList* list = m_browser.GetFileListController(); list && m_groups->GetEntryCount() == 0)
            list->SetEmptyMessage(text); // those that the filter wants may be among them
    });
    OnMsg<ScanCompletedMsg>([this](ScanCompletedMsg& message) {
        if (message.job != m_job)
            return;
        EndScan();
        if (const QString fault = m_job->GetFault(); !fault.isEmpty() && m_groups->GetEntryCount() > 0)
            m_browser.GetFrameWnd()->StatusBar()->ShowNotice(fault); // an empty list says it itself
    });
    OnMsg<NewFilesScannedMsg>([this](NewFilesScannedMsg& message) {
        if (!message.fault.isEmpty())
            m_browser.GetFrameWnd()->StatusBar()->ShowNotice(message.fault);
        const int before = m_unread.GetCount();
        m_unread.RemoveEntries(message.entries);
        if (m_unread.GetCount() < before && !m_browsing)
            ArrangeAsRead();
    });
    OnMsg<FolderChangedMsg>([this](FolderChangedMsg& message) { OnFolderChanged(message.changes); });
}

// The scan reads what the catalog doesn't know yet. It begins when the first screen is complete.
void CListing::StartScan()
{
    IFileList* const list = m_browser.GetFileListController();
    if (!list || !m_job || m_job->GetState() != CFolderEnumJob::State::Listed)
        return;
    if (list->IsLoading()) {
        connect(list, &IFileList::ThumbnailsLoaded, this, &CListing::StartScan, Qt::UniqueConnection);
        return;
    }
    disconnect(list, &IFileList::ThumbnailsLoaded, this, &CListing::StartScan);

    CScanParam param = MakeScanParam(*m_browser.GetOptions());
    param.visibleEntries = list->VisibleEntries();
    param.viewData = GetViewData();
    m_scanTime.start();
    m_browser.GetBrowseAndScanManager()->Scan(m_job, param);
}

void CListing::HideScan()
{
    if (m_scanProgress)
        m_scanProgress->Stop();
}

void CListing::EndScan()
{
    HideScan();
    m_browser.Notify(nullptr); // the catalog may know more pictures now
    ArrangeAsRead();
    if (!m_arranging) // which says it afterwards
        SayWhyEmpty();
}

// Of pictures that are seen for the first time, only the scan has told when and with what they were taken, and the
// stars that their files bring along.
void CListing::ArrangeAsRead()
{
    const ViewDataRequest view = GetViewData();
    const bool isManual = view.sort.manual != ListingSort::Manual::None;
    const bool dependsOnValues = !isManual && (view.sort.field != MDSF_FILE_NAME || view.groupProperty != -1);
    if (dependsOnValues || (GetTypeFilter().AsksCatalog() && !(isManual && m_isAsMoved)))
        Arrange(Because::OfScan);
}

// Whoever tags the good ones under "Not tagged", where they stay at hand, then selects all, to delete the others.
void CListing::OnSelectionChanged()
{
    const FileTypeFilter filter = GetTypeFilter();
    IFileList& list = *m_browser.GetFileListController();
    if (m_browsing || !filter.AsksCatalog() || list.GetSelection().GetCount() < m_groups->GetUniqueEntries().GetCount())
        return;
    const CDirRefTable all = list.GetSelection();
    const CDirRefTable meant = all.Filter([&](const IDirEntry& entry) { return filter.Shows(entry); });
    if (!meant.IsEmpty() && meant.GetCount() < all.GetCount())
        list.SelectWhenListed(meant);
}

void CListing::SetPaused(bool paused)
{
    m_isPaused = paused;
    if (!paused)
        return Refresh();
    StopArranging();
    m_readThreads.QuitAll(false);
    m_job.reset(); // its answers may be on the way
    m_browser.GetBrowseAndScanManager()->Rest();
    HideScan();
    SetBrowsing(false);
}

// The person may be deleting other files than those that are selected, which are what counts.
CListing::RemovedBy CListing::WhoRemoves() const
{
    const IFileList* const list = m_browser.GetFileListController();
    return list && CFileOperation::TakesAnyOf(list->GetSelection()) ? RemovedBy::Person : RemovedBy::Others;
}

void CListing::OnFolderChanged(const FolderChanges& changes)
{
    if (m_isPaused)
        return;
    if (changes.isGone) {
        Refresh(); // the list then says what happened
        return;
    }
    if (!m_browser.GetOptions()->Get<orv::CFileListOptions>()->autoRefresh)
        return;
    const RemovedBy by = WhoRemoves();
    if (!changes.removed.IsEmpty() && by == RemovedBy::Others && CTypingAhead::MayHaveClicks())
        WhenNoClickWaits([this, by, removed = changes.removed] {
            if (m_isPaused)
                return;
            RemoveEntries(removed, by);
            AddEntries(removed.Filter([](const IDirEntry& entry) { return entry.Exists(); })); // some came back
        });
    else if (!changes.removed.IsEmpty())
        RemoveEntries(changes.removed, by);
    CDirRefTable written = changes.added; // many programs save into a new file, which takes the old one's place
    written.IntersectWith(m_groups->GetAllEntries());
    written.AppendTable(changes.changed);
    written.AppendTable(changes.exchanged);
    m_browser.OnFilesAppeared(changes.added);
    AddEntries(changes.added);
    ReadAgain(written, changes);
    if (!changes.renamed.IsEmpty()) { // they belong elsewhere now, or are hidden
        if (m_browsing)               // to list all anew each time would never end while others rename
            m_added.MergeNew(changes.renamed.Filter([this](const IDirEntry& entry) { return Contains(entry); }));
        else
            Arrange();
    }
    if (IFileList* list = m_browser.GetFileListController()) {
        list->RedrawEntries(written, IFileList::Picture::Changed);
        list->RedrawEntries(changes.renamed, IFileList::Picture::Changed); // was read under the old name?
    }
}

// So that the catalog says what the files say, without waiting for the next scan.
void CListing::ReadAgain(const CDirRefTable& written, const FolderChanges& changes)
{
    m_readThreads.Start(QStringLiteral("Read changed files"),
        [this, port = m_port, written, changes, &dataManager = *m_browser.GetDataManager()](
            orv::CThreadStore::CQuitThread& quit) {
            CDirRefTable entries = FindPicturesOfSidecars(changes, dataManager), developed;
            entries.AppendTable(written);
            for (const DirEntryRefCountPtr& entry : entries) {
                if (quit.IsQuitRequested())
                    return;
                CDirRefTable one({entry});
                if (const CScanPause::CStep step(one); step && entry->Exists(true))
                    AdoptRecords(one); // others may have exchanged names again meanwhile
                const QString settings = entry->GetDevelopSettings();
                MetadataValue value; // one field brings them all
                entry->GetMetadata(MDSF_EXIF_MAKE, value, LoadMode::FileAndStore);
                if (entry->GetDevelopSettings() != settings)
                    developed.Add(entry);
            }
            entries.AppendTable(changes.renamed); // the panes show the names of before
            if (entries.IsEmpty())
                return;
            port.Post([this, entries, developed] {
                if (IFileList* const list = m_browser.GetFileListController(); list && !developed.IsEmpty())
                    list->RedrawEntries(developed, IFileList::Picture::Changed);
                m_browser.OnDirEntriesChanged(entries);
            });
        });
}

bool CListing::Contains(const IDirEntry& entry) const
{
    if (!m_shown.ListsFolders())
        return false;
    for (auto parent = GetShownParent(entry); parent; parent = GetShownParent(*parent)) {
        if (std::any_of(m_shown.folders.begin(), m_shown.folders.end(),
                [&](const auto& folder) { return folder == parent || folder->IsSameEntry(parent); }))
            return true;
        if (!m_shown.withSubfolders)
            return false;
    }
    return false;
}

void CListing::AddEntries(const CDirRefTable& entries)
{
    if (IFileList* list = m_browser.GetFileListController(); list && !entries.IsEmpty())
        list->RedrawFolderOf(entries[0]);
    m_removed.RemoveEntries(entries);
    CDirRefTable added = entries;
    added.RemoveIf([this](const auto& entry) { return !Contains(*entry); });
    added.RemoveEntries(m_groups->GetAllEntries());
    if (added.IsEmpty())
        return;
    m_added.MergeNew(added);
    m_unread.MergeNew(added);
    if (GetTypeFilter().AsksCatalog())
        m_doubtful.MergeNew(added);
    if (!m_browsing)
        Arrange();
}

void CListing::RemoveEntries(const CDirRefTable& entries, RemovedBy by)
{
    // Those that are still there have moved: they leave their folder, but no keyword, collection or search.
    const CDirRefTable gone = entries.Filter([](const IDirEntry& entry) { return !entry.Exists(); });
    const CDirRefTable& leaving = m_shown.ListsFolders() ? entries : gone;
    m_groups->RemoveEntries(leaving);
    m_added.RemoveEntries(leaving);
    m_doubtful.RemoveEntries(leaving);
    m_wholeOrder.RemoveEntries(leaving);
    if (m_browsing)
        m_removed.MergeNew(leaving);
    const bool mayChangeGroups = leaving.GetCount() < entries.GetCount() && !m_browsing;
    if (m_arranging || mayChangeGroups) // what is being arranged would bring them back
        Arrange();
    const bool keptPlace = std::exchange(m_keepsPlace, true);
    TakeListing(m_groups, by);
    m_keepsPlace = keptPlace || !m_browsing;
    Q_EMIT Changed();
    Q_EMIT EntriesGone(gone);
}
