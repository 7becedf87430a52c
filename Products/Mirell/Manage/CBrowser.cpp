#include "Products/Mirell/Manage/CBrowser.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostSettings.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/CColumnKeys.h"
#include "Products/Mirell/PictureView/CPreviewCtrl.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Shell/StatusFacts.h"
#include "Products/Mirell/ViewFilter/CPathBox.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"
#include "Products/Mirell/ViewFilter/CViewFilterCtrl.h"

#include <QCloseEvent>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

constexpr int s_keepMs = 5000;

CBrowser::CBrowser(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options)
    : CModeFrameWnd(group, options)
    , m_browseManager(group->GetDataManager())
{
    TakeCommands();
}

CBrowser::~CBrowser()
{
    m_browseManager.CancelAll();                                  // ends while the rest is taken down
    disconnect(qApp, &QApplication::focusChanged, this, nullptr); // it moves while the panes go
    KeepLayout();
    m_summing.request_stop();
    m_describing.request_stop();
    // Panes and list ask the filter, the filter tells the list: whoever asks goes first.
    m_active = m_basket = nullptr;
    m_columnKeys.reset();
    for (CMirellDockingControlBar* pane : Panes())
        delete pane;
    while (!m_features.empty())
        m_features.pop_back();
    m_filter.reset();
    qDeleteAll(findChildren<CPreviewCtrl*>()); // the one above the film strip listens to this window
}

void CBrowser::CreateFrame()
{
    m_fileList = std::make_unique<CFileListController>(*this);
    setCentralWidget(m_fileList->CreateWindows(this));
    m_filter = std::make_unique<CViewFilter>(*this);
    if (m_isPart)
        m_filter->ForgetAtEnd();

    CreateBars();
    CreateFeatures();
    RestoreLayout();

    connect(m_filter.get(), &CViewFilter::StateChanged, this, &CBrowser::UpdateCaption);
    connect(m_filter.get(), &CViewFilter::StateChanged, &Actions(), &CommandActions::ScheduleUpdate);
    connect(m_filter.get(), &CViewFilter::StateChanged, this, [this] { m_keepDelay.start(s_keepMs, this); });
    for (const CMirellDockingControlBar* pane : Panes())
        connect(pane, &QDockWidget::visibilityChanged, this, [this] { m_keepDelay.start(s_keepMs, this); });
    connect(m_filter.get(), &CViewFilter::ListingChanged, this, [this] {
        m_totalSize.clear();
        UpdateTotalSize();
        Actions().ScheduleUpdate();
    });
    connect(m_fileList.get(), &CFileListController::PicturesChanged, this, &CBrowser::UpdateTotalSize);
    connect(m_filter.get(), &CViewFilter::ListingChanged, this, &CBrowser::TellViewer);
    connect(m_filter.get(), &CViewFilter::BrowsingChanged, this, [this](bool browsing) {
        const int text
            = m_filter->GetState().ListsFolders() ? TextId(1582, "Scanning folders") : TextId(1373, "Searching…");
        browsing ? m_browseProgress->SetProgress(Str(text)) : m_browseProgress->Stop();
    });
    connect(m_fileList.get(), &CFileListController::SelectionChanged, this, &CBrowser::UpdateStatusBar);
    connect(m_fileList.get(), &CFileListController::SelectionChanged, &Actions(), &CommandActions::ScheduleUpdate);
    connect(m_fileList.get(), &CFileListController::ViewChanged, &Actions(), &CommandActions::ScheduleUpdate);
    connect(m_fileList.get(), &CFileListController::FocusedEntryChanged, this, &CBrowser::UpdateStatusBar);
    OnMsg<EntriesScannedMsg>([this](EntriesScannedMsg& message) {
        m_fileList->RedrawEntries(message.entries, CFileListController::Picture::Changed);
    });
    OnMsg<ScanProgressMsg>([this](ScanProgressMsg& message) {
        if (message.done < message.total && !message.job->IsCancelled())
            m_readProgress->SetProgress(Str(123004, "Reading the pictures"), message.done, message.total);
    });
    OnMsg<ScanCompletedMsg>([this](ScanCompletedMsg& message) {
        std::erase_if(m_readings, [&](const Reading& reading) { return reading.job == message.job; });
        if (m_readings.empty())
            m_readProgress->Stop();
        m_fileList->RedrawEntries(message.job->GetListedFolders(), CFileListController::Picture::Changed);
        if (const QString fault = message.job->GetFault(); !fault.isEmpty())
            StatusBar()->ShowNotice(fault);
    });
    connect(&Actions(), &CommandActions::Updated, this, &CBrowser::UpdateTaskPaneContext);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { OnFocusChanged(now); });
}

void CBrowser::OpenStartFolder(const DirEntryRefCountPtr& folder)
{
    m_filter->OpenStartFolder(folder);
    if (!folder)
        RestoreFocusedEntry();
    for (const auto& feature : m_features)
        feature->OnStarted();
    m_fileList->FocusList();
}

CDataManager* CBrowser::GetDataManager()
{
    return &GetGroup()->GetDataManager();
}

IFileList* CBrowser::GetFileListController()
{
    return m_fileList.get();
}

bool CBrowser::MayClose()
{
    return !m_isPaused && std::ranges::all_of(m_features, &IManageFeature::MayClose); // paused, work is under way
}

void CBrowser::closeEvent(QCloseEvent* event)
{
    if (!MayClose())
        return event->ignore();
    event->accept();
    Application()->GetModeRegistry().CloseGroup(this); // with the windows that were opened from here
}

// What is shown

void CBrowser::OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders)
{
    m_filter->SetFolders(folders, withSubfolders);
}

void CBrowser::OnCategoriesSelected(const CatalogSelection& selection)
{
    m_filter->SetCatalogSelection(selection);
}

void CBrowser::OnCollectionsSelected(const std::vector<CatalogItem>& collections)
{
    m_filter->SetCollections(collections);
}

void CBrowser::OnCalendarRangesSelected(const std::vector<CalendarDateRange>& ranges)
{
    m_filter->SetCalendarRanges(ranges);
}

void CBrowser::OnSearchSelected(const CatalogQuery& query, const QString& text)
{
    m_filter->Search(query, text);
}

void CBrowser::OnHistoryInvoked(const CHistoryItem& item)
{
    m_filter->InvokeHistory(item);
}

void CBrowser::OnBrowseCancelled()
{
    m_filter->CancelBrowse();
}

void CBrowser::ShowSearchText(const QString& text)
{
    const SimpleSearchUT news(text);
    Notify(&news);
}

CDirRefTable CBrowser::GetBrowsedFolders() const
{
    const CHistoryItem& state = m_filter->GetState();
    return state.mode == ViewFilterMode::Folders || state.IsCombined() ? state.folders : CDirRefTable();
}

DirEntryRefCountPtr CBrowser::GetSingleFolder() const
{
    return m_filter->GetSingleFolder();
}

void CBrowser::SetCurrentFolder(const DirEntryRefCountPtr& folder)
{
    if (std::exchange(m_currentFolder, folder) != folder)
        Notify(orv::Notification::FolderChangedByFrame);
}

void CBrowser::Refresh()
{
    m_filter->Refresh();
}

void CBrowser::StartScan()
{
    m_filter->StartScan();
}

void CBrowser::ScanEntries(const CDirRefTable& entries)
{
    CScanParam param = MakeScanParam(*GetOptions());
    param.refresh = true;
    m_readings.push_back({entries, m_browseManager.StartScan(entries, param, {*this, Port()})});
}

// "2026 - MirellDesk"
void CBrowser::UpdateCaption()
{
    const auto options = GetOptions()->Get<orv::CBrowserOptions>().Lock();
    const DirEntryRefCountPtr folder = GetSingleFolder();
    QString caption = folder && options->showFullPathInTitle ? folder->GetDisplayPath() : m_filter->GetDescription();
    if (!caption.isEmpty())
        caption += u" - "_s;
    caption += Str(1034, "MirellDesk");
    if (options->showDBFileInTitle)
        caption += u" - "_s + orv::GetFileNamePart(GetDataManager()->GetCatalogPath());
    setWindowTitle(caption);
}

// News

void CBrowser::OnDirEntriesAdded(const CDirRefTable& entries)
{
    m_filter->OnDirEntriesAdded(entries);
}

void CBrowser::OnDirEntriesDeleted(const CDirRefTable& entries)
{
    m_filter->OnDirEntriesDeleted(entries);
    m_address->GetPathBox()->Forget(entries);
}

void CBrowser::OnDirEntriesChanged(const CDirRefTable& entries)
{
    m_fileList->RedrawEntries(entries);
    Notify(orv::Notification::DirEntriesChanged);
    Actions().ScheduleUpdate();
    UpdateStatusBar();
}

void CBrowser::OnDirEntryRenamed(const DirEntryRefCountPtr& entry)
{
    m_filter->OnDirEntryRenamed(entry);
    if (entry == GetFocusedEntry(EntrySource::Selection)) // its name also stands beside the list
        OnDirEntriesChanged(CDirRefTable({entry}));
}

void CBrowser::OnDirEntrySwapped(const DirEntryRefCountPtr& old, const DirEntryRefCountPtr& by)
{
    const bool wasSelected = m_fileList->GetSelection().Find(old) >= 0;
    if (old != by)
        m_filter->OnDirEntriesDeleted(CDirRefTable({old}));
    m_filter->OnDirEntriesAdded(CDirRefTable({by}));
    if (wasSelected)
        m_fileList->SelectWhenListed(CDirRefTable({by}));
}

void CBrowser::OnVolumeChanged(const orv::Volume& volume, bool isThere)
{
    if (isThere) // the card before may have had files of the same names
        m_fileList->ForgetThumbnailsBelow(volume.mountPoint);
    const CDirRefTable shown = GetBrowsedFolders();
    if (std::none_of(shown.begin(), shown.end(),
            [&](const auto& folder) { return orv::IsBelowFolder(folder->GetPath(), volume.mountPoint); }))
        return;
    const QString name = volume.label.isEmpty() ? orv::GetFileNamePart(volume.mountPoint) : volume.label;
    const bool isCamera = orv::IsBelowFolder(volume.mountPoint, orv::GetCamerasFolder());
    StatusBar()->ShowNotice(isThere ? QString()
            : isCamera              ? Str(265004, "“%1” isn't connected any more.").arg(name)
                                    : Str(120017, "The drive “%1” has gone.").arg(name));
    if (isThere) // some could have no thumbnail while it was away
        m_fileList->RedrawEntries(m_fileList->GetEntries(), CFileListController::Picture::Changed);
    Refresh();
}

void CBrowser::NotifyCategoriesRefresh()
{
    Notify(orv::Notification::CategoriesRefresh);
}

void CBrowser::NotifyCollectionsRefresh()
{
    Notify(orv::Notification::CollectionsRefresh);
}

void CBrowser::NotifyLabelsRefresh()
{
    Notify(orv::Notification::LabelsRefresh);
}

void CBrowser::OnOptionsUpdated(uint64_t changes, bool rescan)
{
    if (!IsActivated())
        return;
    Notify(orv::Notification::OptionsUpdated);
    UpdateCaption();
    UpdateStatusBar();
    if (const QString text = m_filter->GetState().search.text;
        !text.isEmpty() && LastOptionsChange().Has(&orv::CBrowserOptions::simpleSearchScopes))
        m_filter->SearchText(text);
    else if (changes & OptionsChanged::FaceSearch)
        m_filter->FilterAgain(); // the pictures of a chosen person may be others now
    if (changes & (OptionsChanged::FileList | OptionsChanged::FileFilters | OptionsChanged::Exclusions))
        m_filter->Refresh(); // which scans too
    else if (rescan)
        StartScan();
}

// The status bar

void CBrowser::UpdateTotalSize()
{
    std::exchange(m_summing, {}).request_stop(); // an older sum must not come later
    UpdateStatusBar();
    Workers().Start(
        u"Total size"_s,
        [this, port = Port(), groups = m_filter->GetGroupTable(), stop = m_summing.get_token()](auto&) {
            port.Post([this, stop, size = DescribeTotalSize(groups->GetUniqueEntries(), stop)] {
                if (stop.stop_requested())
                    return;
                m_totalSize = size;
                UpdateStatusBar();
            });
        },
        orv::ThreadPriority::BelowNormal);
}

void CBrowser::UpdateStatusBar()
{
    m_statusGate.start(0, this); // many may ask in a row
}

void CBrowser::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_keepDelay.timerId()) {
        m_keepDelay.stop();
        KeepLayout();
        m_filter->KeepState();
        return;
    }
    if (event->timerId() != m_statusGate.timerId())
        return CModeFrameWnd::timerEvent(event);
    m_statusGate.stop();
    DescribeToStatusBar();
}

void CBrowser::DescribeToStatusBar()
{
    if (StatusBar()->isHidden())
        return;
    // Once, also what stands in several groups.
    const CDirRefTable basket = m_basket ? m_basket->entries(Which::All) : CDirRefTable();
    const int count = (m_basket ? basket : m_fileList->GetEntries()).GetCount();
    const QString counted
        = count == 1 ? Str(995, "1 item") : Str(996, "%1 items").arg(orv::FormatNumberForLocale(count));

    // Of a single item: the one of the pane that has the keyboard.
    CDirRefTable items = m_basket ? CDirRefTable() : m_fileList->GetSelection();
    if (items.GetCount() < 2)
        items = GetEntries(EntrySource::Selection, Which::Selected);
    if (items.IsEmpty())
        items = CDirRefTable({GetFocusedEntry(EntrySource::Selection)});
    const auto date = static_cast<StatusDate>(GetOptions()->Get<orv::CBrowserOptions>()->statusbarDateType.Get());

    std::exchange(m_describing, {}).request_stop();
    Workers().Start(u"Status bar"_s,
        [=, this, port = Port(), stop = m_describing.get_token(), listed = m_totalSize,
            hasBasket = m_basket != nullptr](auto&) {
            const CReadWhileWanted reading(stop);
            const QString size = hasBasket ? DescribeTotalSize(basket, stop) : listed;
            const QString facts = size.isEmpty() ? counted : u"%1 (%2)"_s.arg(counted, size);
            const QStringList all = QStringList(facts) + DescribeSelection(items, date, stop);
            port.Post([this, all, stop, icon = items.GetCount() == 1 ? items[0]->GetIconName() : QString()] {
                if (stop.stop_requested())
                    return;
                StatusBar()->SetFacts(all);
                StatusBar()->SetItemIcon(icon);
            });
        });
}
