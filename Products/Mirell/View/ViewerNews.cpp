// What the Viewer's panes ask of it, and what it does when its listing, files or the catalog change.
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/GeoTag/Commands.h"
#include "Products/Mirell/Properties/CPropertyBar2.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Sound/Commands.h"
#include "Products/Mirell/SubModes/CSubModes.h"
#include "Products/Mirell/View/CFilmStrip.h"
#include "Products/Mirell/View/Commands.h"
#include "Products/Mirell/View/CViewerStatus.h"
#include "Products/Mirell/View/CViewMode.h"
#include "Products/Mirell/View/Viewer.h"

#include <QWindow>

using namespace orv;
using namespace Qt::StringLiterals;

void Viewer::ListenToListing()
{
    connect(&Actions(), &CommandActions::Updated, this, &Viewer::UpdateTitle); // the catalog has told of the picture
    const auto on = [this](auto signal, auto slot) { connect(&m_listing, signal, this, slot); };
    on(&CViewerListing::EntriesChanged, [this] {
        m_filmStrip->SetEntries(m_listing.GetEntries(), m_listing.GetCurrentIndex());
        UpdateStatusBar();
    });
    on(&CViewerListing::CurrentChanged, [this] {
        m_filmStrip->SetCurrent(m_listing.GetCurrentIndex());
        UpdateStatusBar();
    });
    on(&CViewerListing::CurrentGoneChanged, [this] { UpdateStatusBar(); });
    on(&CViewerListing::WantedChanged, [this] { m_properties->Expect(m_listing.GetWanted()); });
    on(&CViewerListing::CurrentDeleted, [this](bool wasWanted) {
        if (wasWanted && GetOptions()->Get<CViewerOptions>()->exitAfterDelete)
            CloseViewer();
        else if (m_listing.GetCount() == 0)
            SwitchTo(AppMode::Manage);
    });
    on(&CViewerListing::FilesChanged, [this](const CDirRefTable& entries) {
        m_filmStrip->RedrawEntries(entries, IFileList::Picture::Changed);
        OnDirEntriesChanged(entries);
    });
    on(&CViewerListing::Renamed, [this](const DirEntryRefCountPtr& entry) {
        if (m_listing.GetEntries().Find(entry) >= 0)
            m_filmStrip->RedrawEntries(CDirRefTable({entry}));
        if (entry != m_listing.GetCurrent())
            return;
        UpdateStatusBar();
        Notify(Notification::DirEntriesChanged);
    });
}

CDirRefTable Viewer::GetEntries(EntrySource source, Which which) const
{
    if (source == EntrySource::Listing)
        return m_listing.GetEntries();
    if (which == Which::All)
        return m_filmStrip->GetEntries(); // without what the sub-mode can't open
    CDirRefTable current;
    current.Add(m_listing.GetCurrent());
    return current;
}

int Viewer::GetSelectedCount(EntrySource /*source*/) const
{
    return m_listing.GetCurrent() ? 1 : 0;
}

DirEntryRefCountPtr Viewer::GetFocusedEntry(EntrySource /*source*/) const
{
    return m_listing.GetCurrent();
}

void Viewer::SelectEntries(const CDirRefTable& entries)
{
    if (entries.GetCount() == 1)
        m_listing.GoTo(m_listing.GetEntries().Find(entries[0]));
}

void Viewer::OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders)
{
    m_listing.Leave(LeaveReason::OtherMode, [=, this] {
        HandOverTo(AppMode::Manage);
        if (auto* browser = GetGroup()->Get<IManageHost>())
            browser->OnFoldersSelected(folders, withSubfolders);
    });
}

bool Viewer::OnOverlayIconClicked(const DirEntryRefCountPtr& entry, QPoint at, OverlayKind kind, bool /*isSelected*/)
{
    const int index = m_listing.GetEntries().Find(entry);
    m_listing.GoTo(index, [=, this] {
        const bool hasProperties = !m_subModes->Layouts().IsIn(ViewerLayout::Filter);
        if (kind == OverlayKind::Metadata && hasProperties)
            m_properties->ActivateTab(CPropertyBar2::Metadata);
        else if ((kind == OverlayKind::Categories || kind == OverlayKind::Collections) && hasProperties)
            m_properties->ActivateTab(CPropertyBar2::Organize);
        else if (kind == OverlayKind::Rating || kind == OverlayKind::Label)
            ShowViewerMenu(*this, kind == OverlayKind::Rating ? u"Ratings"_s : u"Labels"_s, at);
        else if (kind == OverlayKind::Tagged || kind == OverlayKind::Untagged)
            OnCmdMsg(Cmd::TagPicture, nullptr);
        else if (kind == OverlayKind::AutoRotate)
            OnCmdMsg(Cmd::StorePictureUpright, nullptr);
        else if (kind == OverlayKind::Geotagged)
            OnCmdMsg(Cmd::ShowOnMap, nullptr);
        else if (kind == OverlayKind::Audio)
            OnCmdMsg(Cmd::ToggleSound, nullptr);
    });
    return index >= 0;
}

// "Sunset.cr2* - MirellDesk"
void Viewer::UpdateTitle()
{
    const DirEntryRefCountPtr entry = m_listing.GetCurrent();
    if (!entry)
        return setWindowTitle(Str(1034, "MirellDesk"));
    QString name
        = GetOptions()->Get<CViewerOptions>()->showFullPath ? entry->GetDisplayPath() : entry->GetDisplayName();
    if (GetSubMode() == AppMode::View)
        name += GetNameMark(*entry, *GetOptions());
    if (entry->IsDocumentFormat())
        name += u" [%1]"_s.arg(Str(32637, "document"));
    setWindowTitle(name + u" - "_s + Str(1034, "MirellDesk"));
}

void Viewer::UpdateStatusBar()
{
    UpdateTitle();
    if (GetSubMode() != AppMode::None)
        SubMode().ShowStatus();
    Actions().ScheduleUpdate();
}

// Mostly it is what people say about them. When a file itself changes, the watch of its folder tells.
void Viewer::OnDirEntriesChanged(const CDirRefTable& entries)
{
    if (!IsActivated())
        return;
    m_filmStrip->RedrawEntries(entries);
    Q_EMIT m_listing.ValuesChanged(entries);
    Notify(Notification::DirEntriesChanged);
}

// The folder's watch tells of files that were written; a camera file only has other settings beside it.
void Viewer::OnDirEntriesReplaced(const CDirRefTable& entries)
{
    OnDirEntriesChanged(entries);
    CDirRefTable unwritten;
    for (const DirEntryRefCountPtr& entry : entries)
        if (!entry->CanSave())
            unwritten.Add(entry);
    if (unwritten.GetCount() > 0 && GetSubMode() == AppMode::View)
        m_listing.OnFilesChanged(unwritten);
}

void Viewer::OnVolumeChanged(const Volume& volume, bool isThere)
{
    const DirEntryRefCountPtr current = m_listing.GetCurrent();
    if (!current || !IsBelowFolder(current->GetPath(), volume.mountPoint))
        return;
    const QString name = volume.label.isEmpty() ? GetFileNamePart(volume.mountPoint) : volume.label;
    const bool isCamera = IsBelowFolder(volume.mountPoint, GetCamerasFolder());
    StatusBar()->ShowNotice(isThere ? QString()
            : isCamera              ? Str(265004, "“%1” isn't connected any more.").arg(name)
                                    : Str(120017, "The drive “%1” has gone.").arg(name));
    if (isThere)
        m_listing.OnFilesChanged(CDirRefTable({current}));
}

void Viewer::NotifyCategoriesRefresh()
{
    Notify(Notification::CategoriesRefresh);
}

void Viewer::NotifyCollectionsRefresh()
{
    Notify(Notification::CollectionsRefresh);
}

void Viewer::OnOptionsUpdated(uint64_t changes, bool /*rescan*/)
{
    if (!IsActivated())
        return;
    const auto options = GetOptions()->Get<CViewerOptions>();
    StayOnTopAsWanted();
    if (LastOptionsChange().Has(&CViewerOptions::fullScreenMode) && isVisible() && GetSubMode() == AppMode::View)
        ShowFullScreen(options->fullScreenMode);
    m_subModes->TellOptions(changes);
    if (changes != CViewMode::ColourOptions)
        m_subModes->TellLayout();
    UpdateStatusBar();
    Notify(Notification::OptionsUpdated);
}
