// What the Viewer's panes ask of it, and what it does when files or the catalog change.
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/PictureView/CImageViewWnd.h"
#include "Products/Mirell/Properties/CPropertyBar2.h"
#include "Products/Mirell/Shell/CAssociatedModes.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Trees/CCategoryAccelUpdater.h"
#include "Products/Mirell/View/CFilmStrip.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CPageView.h"
#include "Products/Mirell/View/CViewerStatus.h"
#include "Products/Mirell/View/Viewer.h"

#include <unordered_set>

using namespace orv;
using namespace Qt::StringLiterals;

CDirRefTable Viewer::GetEntries(EntrySource source, Which which) const
{
    if (source == EntrySource::Listing || which == Which::All)
        return m_listing;
    CDirRefTable current;
    current.Add(GetCurrentEntry());
    return current;
}

int Viewer::GetSelectedCount(EntrySource /*source*/) const
{
    return GetCurrentEntry() ? 1 : 0;
}

DirEntryRefCountPtr Viewer::GetFocusedEntry(EntrySource /*source*/) const
{
    return GetCurrentEntry();
}

void Viewer::SelectEntries(const CDirRefTable& entries)
{
    if (entries.GetCount() == 1)
        GoToItem(m_listing.Find(entries[0]));
}

void Viewer::OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders)
{
    LeaveForManage();
    if (auto* browser = GetGroup()->Get<IManageHost>())
        browser->OnFoldersSelected(folders, withSubfolders);
}

bool Viewer::OnOverlayIconClicked(const DirEntryRefCountPtr& entry, QPoint at, OverlayKind kind, bool /*isSelected*/)
{
    if (!entry || !GoToItem(m_listing.Find(entry)))
        return false;
    switch (kind) {
    case OverlayKind::Metadata:
        m_properties->ActivateTab(CPropertyBar2::Metadata);
        break;
    case OverlayKind::Categories:
    case OverlayKind::Collections:
        m_properties->ActivateTab(CPropertyBar2::Organize);
        break;
    case OverlayKind::Rating:
    case OverlayKind::Label:
        ShowMenu(at, kind == OverlayKind::Rating ? Menu::Rating : Menu::Label);
        break;
    case OverlayKind::Tagged:
    case OverlayKind::Untagged:
        OnCmdMsg(Cmd::TagPicture, nullptr);
        break;
    case OverlayKind::AutoRotate:
        RotateByOrientation();
        break;
    default:
        break;
    }
    return true;
}

void Viewer::UpdateStatusBar()
{
    if (!m_status)
        return;
    const DirEntryRefCountPtr entry = GetCurrentEntry();
    const bool showsFullPath = ViewerOptions()->showFullPath;
    const QString name = !entry ? QString() : showsFullPath ? entry->GetDisplayPath() : entry->GetDisplayName();
    setWindowTitle(entry ? name + u" - "_s + Str(1034, "MirellDesk") : Str(1034, "MirellDesk"));
    const QString problem = DescribeProblem();
    m_view->SetMessage(entry ? problem : Str(957, "No pictures"));
    m_status->Show({entry, m_currentIndex, m_listing.GetCount(), showsFullPath || m_holdsFullPath,
        m_isZoomLocked || ViewerOptions()->panLock});
}

QString Viewer::DescribeProblem() const
{
    if (m_isCurrentGone)
        return Str(122801, "This file is gone.");
    const ViewPage& page = m_view->GetPage();
    if (!page.isComplete)
        return {};
    return page.error == PlugInDamaged && !page.HasPixels() ? Str(1511, "The picture can't be opened.")
                                                            : page.errorText;
}

// ---- What this program does with the files

void Viewer::OnDirEntriesDeleted(const CDirRefTable& entries)
{
    std::unordered_set<uint32_t> deleted;
    for (const auto& entry : entries)
        deleted.insert(entry->GetUniqueID());
    const DirEntryRefCountPtr current = GetCurrentEntry();
    const CDirRefTable rest = m_listing.Filter(
        [&](const IDirEntry& entry) { return entry.IsSameEntry(current) || !deleted.contains(entry.GetUniqueID()); });
    if (rest.GetCount() != m_listing.GetCount())
        SetListing(rest, rest.Find(current));
    if (!current || !deleted.contains(current->GetUniqueID()))
        return;
    const bool ends = std::exchange(m_deleted, {}) == current && ViewerOptions()->exitAfterDelete;
    RemoveCurrentEntry();
    if (ends)
        CloseViewer();
    else if (m_listing.IsEmpty())
        LeaveForManage();
}

// Mostly it is what people say about them. When a file itself changes, the watch of its folder tells.
void Viewer::OnDirEntriesChanged(const CDirRefTable& entries)
{
    if (!IsActivated())
        return;
    m_filmStrip->RedrawEntries(entries);
    for (const auto& entry : entries)
        if (entry == GetCurrentEntry())
            m_status->Reread();
        else if (entry->GetParent() != m_watchedFolder)
            m_readAhead.Forget(entry);
    Notify(Notification::DirEntriesChanged);
}

void Viewer::OnDirEntryRenamed(const DirEntryRefCountPtr& entry)
{
    m_readAhead.Forget(entry);
    if (m_listing.Find(entry) < 0)
        return;
    m_filmStrip->RedrawEntries(CDirRefTable({entry}));
    if (entry != GetCurrentEntry())
        return;
    m_isCurrentGone = false;
    m_view->ReloadFrom(entry->GetPath());
    WatchCurrentFolder();
    UpdateStatusBar();
    Notify(Notification::DirEntriesChanged);
}

void Viewer::OnVolumeChanged(const Volume& volume, bool isThere)
{
    const DirEntryRefCountPtr current = GetCurrentEntry();
    if (!current || !IsBelowFolder(current->GetPath(), volume.mountPoint))
        return;
    const QString name = volume.label.isEmpty() ? GetFileNamePart(volume.mountPoint) : volume.label;
    StatusBar()->ShowNotice(isThere ? QString() : Str(120017, "The drive “%1” has gone.").arg(name));
    if (isThere)
        OnFilesChanged(CDirRefTable({current}));
}

void Viewer::NotifyCategoriesRefresh()
{
    if (m_categoryKeys)
        m_categoryKeys->Read(); // one may have gone, or have another name
    Notify(Notification::CategoriesRefresh);
}

void Viewer::NotifyCollectionsRefresh()
{
    Notify(Notification::CollectionsRefresh);
}

// ---- What the folder tells, of whatever program

void Viewer::WatchCurrentFolder()
{
    const DirEntryRefCountPtr folder = GetCurrentEntry()->GetParent();
    if (folder == m_watchedFolder)
        return;
    m_watchedFolder = folder;
    m_watch->WatchSoon(CDirRefTable({folder}));
}

void Viewer::OnFolderChanged(const FolderChanges& changes)
{
    CDirRefTable changed = changes.changed;
    changed.AppendTable(changes.added); // also a file that was put in another one's place
    changed.IntersectWith(m_listing);
    if (!changed.IsEmpty())
        OnFilesChanged(changed);
    for (const DirEntryRefCountPtr& entry : changes.renamed)
        OnDirEntryRenamed(entry);
    const DirEntryRefCountPtr current = GetCurrentEntry();
    if (current && (changes.removed.Find(current) >= 0 || (changes.isGone && changes.folder == current->GetParent())))
        m_isCurrentGone = true;
    if (!changes.removed.IsEmpty())
        OnDirEntriesDeleted(
            changes.removed.Filter([&](const IDirEntry& entry) { return !entry.IsSameEntry(current); }));
    // A download becomes a picture by its last name.
    if (m_showsWholeFolder && (changes.lookAgain || !changes.added.IsEmpty() || !changes.renamed.IsEmpty()))
        ShowWholeFolder();
    UpdateStatusBar();
}

void Viewer::OnFilesChanged(const CDirRefTable& entries)
{
    for (const auto& entry : entries)
        m_readAhead.Forget(entry);
    m_filmStrip->RedrawEntries(entries, CFileListControllerBase::Picture::Changed);
    if (entries.Find(GetCurrentEntry()) >= 0)
        ReloadCurrentImage();
    else if (m_view->GetPage().isComplete)
        ReadAhead();
    OnDirEntriesChanged(entries);
}

void Viewer::ReloadCurrentImage()
{
    m_isCurrentGone = false; // it may be back
    m_pages->Clear();
    m_view->Reload();
}
