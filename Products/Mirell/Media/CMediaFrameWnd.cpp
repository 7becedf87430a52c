#include "Products/Mirell/Media/CMediaFrameWnd.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CGroupTable.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CLazyPane.h"
#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/ModePlacement.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/FileList/CThumbSizeCtrl.h"
#include "Products/Mirell/Media/CMediaModeFolderTreeCtrl.h"
#include "Products/Mirell/Media/CMediaModeGroupCtrl.h"
#include "Products/Mirell/Media/CMediaModeListCtrl.h"
#include "Products/Mirell/Media/CMediaModeTopToolbar.h"
#include "Products/Mirell/Media/Commands.h"
#include "Products/Mirell/Media/MediaFolders.h"
#include "Products/Mirell/OpenWith/COpenWithCommands.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Shell/StatusFacts.h"

#include <QCloseEvent>

using namespace Qt::StringLiterals;
using orv::CMediaModeOptions;
using orv::Str;

namespace {

constexpr int MenuNumber = 25678;
constexpr auto s_layout = "Layout"_L1;
constexpr int s_paneWidth = 230;

} // namespace

CMediaFrameWnd::CMediaFrameWnd(const std::shared_ptr<CAssociatedModes>& group, orv::COptions* options)
    : CModeFrameWnd(group, options)
{
    TakeModeCommands();
    TakeListCommands();
    TakeArrangeCommands();
    TakePictureCommands();
}

CMediaFrameWnd::~CMediaFrameWnd()
{
    if (!IsActivated())
        return;
    Detach(this);
    m_describing.request_stop();
    GetSectionKey().SetBinary(s_layout, SaveLayout());
    m_filter.reset();
    delete takeCentralWidget(); // it asks its controller
}

CDataManager* CMediaFrameWnd::GetDataManager()
{
    return &GetGroup()->GetDataManager();
}

orv::RegKey CMediaFrameWnd::GetSectionKey() const
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath) + u"\\MediaMode"_s};
}

// ---- What it is made of

void CMediaFrameWnd::CreateFrame()
{
    setWindowTitle(Str(170020, "Media - MirellDesk"));
    m_filter = std::make_unique<CMediaModeViewFilter>(*GetDataManager(), *GetOptions());
    m_list = std::make_unique<CMediaModeListController>(*this, *m_filter);
    m_filter->getChosen = [this] { return m_list->GetSelection().GetAt(0); };
    setCentralWidget(m_list->CreateListCtrl(this));
    CreatePanes();

    m_bar = new CMediaModeTopToolbar(*this);
    addToolBar(m_bar);
    connect(m_bar, &CMediaModeTopToolbar::FilterChanged, this, &CMediaFrameWnd::Refresh);
    connect(m_bar, &CMediaModeTopToolbar::AllFoldersWanted, this, [this] {
        m_folders->ChooseAll();
        ShowFolder({.isListed = true});
    });
    StatusBar()->AddControl(new CThumbSizeCtrl(*m_list, StatusBar()));
    FillMenuBar(MenuNumber, GetSectionKey());
    m_usualLayout = SaveLayout();
    if (const auto layout = GetSectionKey().QueryValue(s_layout))
        LoadLayout(*layout);

    connect(m_filter.get(), &CMediaModeViewFilter::Started, this, [this] {
        m_list->GetList()->ShowBusyIndicator(true);
        if (!m_listing)
            m_list->GetList()->SetEmptyMessage(Str(1373, "Searching…"));
        Actions().ScheduleUpdate();
    });
    connect(m_filter.get(), &CMediaModeViewFilter::Delivered, this, &CMediaFrameWnd::ShowListing);
    connect(m_list.get(), &IFileList::SelectionChanged, this, [this] {
        UpdateStatusBar();
        Actions().ScheduleUpdate();
    });
    connect(m_list.get(), &IFileList::FocusedEntryChanged, &Actions(), &CommandActions::ScheduleUpdate);
    connect(m_list.get(), &CMediaModeListController::ViewChanged, &Actions(), &CommandActions::ScheduleUpdate);
    connect(m_list->GetList(), &GroupingListView::VisibleRowsChanged, this, &CMediaFrameWnd::FollowList);
    Attach(this);
}

void CMediaFrameWnd::CreatePanes()
{
    const auto add = [this](int id, Qt::DockWidgetArea side, std::function<QWidget*()> makeContent) {
        AddPane(new CLazyPane(id, this, std::move(makeContent)), PanePlace{side, 0, PanePlace::Closed});
        resizeDocks({Pane(id)}, {Look::ForText(s_paneWidth)}, Qt::Horizontal);
    };
    add(Cmd::MediaFoldersPane, Qt::LeftDockWidgetArea, [this] {
        m_folders = new CMediaModeFolderTreeCtrl(*GetDataManager(), *GetOptions());
        connect(m_folders, &CMediaModeFolderTreeCtrl::FolderChosen, this, &CMediaFrameWnd::ShowFolder);
        connect(m_filter.get(), &CMediaModeViewFilter::CatalogAnswered, m_folders, &CMediaModeFolderTreeCtrl::Reload);
        return m_folders;
    });
    add(Cmd::TimelinePane, Qt::RightDockWidgetArea, [this] {
        m_timeline = new CMediaModeGroupView;
        connect(&m_timeline->GetTimeline(), &CMediaModeGroupCtrl::GroupChosen, this, &CMediaFrameWnd::ShowGroup);
        connect(m_timeline, &CMediaModeGroupView::MonthsWanted, this, [this] { OnCmdMsg(Cmd::GroupByMonth, nullptr); });
        m_timeline->SetListing(*m_list->GetGroups());
        FollowList();
        return m_timeline;
    });
}

void CMediaFrameWnd::closeEvent(QCloseEvent* event)
{
    SaveWindowPlacement(saveGeometry());
    event->accept();
    if (Application())
        Application()->GetModeRegistry().CloseGroup(this);
}

void CMediaFrameWnd::hideEvent(QHideEvent* event)
{
    CModeFrameWnd::hideEvent(event);
    if (!m_filter || event->spontaneous())
        return;
    m_list->GetList()->StopPlayback();
    m_filter->SetWatched(false);
}

void CMediaFrameWnd::TakeOver(const ModeHandOver& handOver)
{
    m_keepsPlace = true;
    m_filter->SetWatched(true);
    if (FrameModeOf(handOver.from) == AppMode::View && handOver.current) // one has come from there to here and back
        m_list->SelectWhenListed(CDirRefTable({handOver.current}));
    show();
    m_list->FocusList();
    LookForLostFolders();
    if (const auto options = GetOptions()->Get<CMediaModeOptions>(); options->showWelcomeScreen) {
        options->showWelcomeScreen = false;
        Port().Post([this] { ShowWelcome(); });
    }
}

// ---- What it shows

void CMediaFrameWnd::Refresh()
{
    m_keepsPlace = true;
    m_filter->Browse();
}

// Nobody tells of what other programs delete in folders that no window shows.
void CMediaFrameWnd::LookForLostFolders()
{
    Workers().Start(u"Lost folders"_s, [this, port = Port(), &data = *GetDataManager()](auto& quit) {
        if (MarkLostFolders(data, quit.GetStopToken()))
            port.Post([this] { Refresh(); });
    });
}

void CMediaFrameWnd::ShowFolder(const PictureFolder& folder)
{
    const bool isAll = folder.id == 0 && folder.isListed;
    m_emptyFolder = folder.isListed ? QString() : folder.name;
    m_bar->SetFolder(isAll ? QString() : folder.name);
    m_keepsPlace = false;
    m_filter->ShowFolder(isAll ? CMediaModeViewFilter::AllFolders
            : folder.isListed  ? folder.id
                               : CMediaModeViewFilter::NoFolder);
}

QString CMediaFrameWnd::DescribeEmptyList(bool hasAnswer)
{
    if (!hasAnswer)
        return Str(170021, "The catalog doesn't answer. Press F5 to ask again.");
    if (!m_emptyFolder.isEmpty())
        return Str(170022, "The pictures are in the folders below “%1”.").arg(m_emptyFolder);
    const auto options = GetOptions()->Get<CMediaModeOptions>().Lock();
    const bool isNarrowed = options->taggedFilter || options->ratingFilterValue > 0 || options->labelFilterValue > 0
        || m_filter->GetFolder() != CMediaModeViewFilter::AllFolders;
    return isNarrowed ? Str(47666, "There are no files to show.") : Str(170023, "The catalog is still empty.");
}

void CMediaFrameWnd::ShowListing(const std::shared_ptr<const MediaListing>& listing)
{
    CMediaModeListCtrl* const list = m_list->GetList();
    list->ShowBusyIndicator(false);
    list->SetEmptyMessage(DescribeEmptyList(listing != nullptr));
    const bool keeps = std::exchange(m_keepsPlace, true);
    if (!listing && m_listing) { // what was shown stays
        StatusBar()->ShowNotice(Str(170021, "The catalog doesn't answer. Press F5 to ask again."));
        return;
    }
    if ((m_listing = listing)) {
        using enum IFileList::Keep;
        const bool isKnown = m_list->GetSelection().Find(listing->chosen) >= 0; // else others have taken it away
        m_list->Show(*listing, !keeps ? Nothing : isKnown ? Selection : OnlySelection);
    }
    if (m_timeline) {
        m_timeline->SetListing(*m_list->GetGroups());
        FollowList();
    }
    UpdateStatusBar();
    Actions().ScheduleUpdate();
}

void CMediaFrameWnd::ShowGroup(int group)
{
    m_isJumping = true;
    m_list->GetList()->GoToGroup(group);
    m_isJumping = false;
}

void CMediaFrameWnd::FollowList()
{
    if (m_timeline && !m_isJumping)
        m_timeline->GetTimeline().SelectGroup(m_list->GetList()->GetFirstVisibleGroup());
}

void CMediaFrameWnd::UpdateStatusBar()
{
    m_statusGate.start(0, this); // many may ask in a row
}

void CMediaFrameWnd::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_statusGate.timerId())
        return CModeFrameWnd::timerEvent(event);
    m_statusGate.stop();
    const int count = m_list->GetEntries().GetCount();
    const QString items = count == 1 ? Str(995, "1 item") : Str(996, "%1 items").arg(orv::FormatNumberForLocale(count));
    const auto date = static_cast<StatusDate>(GetOptions()->Get<orv::CBrowserOptions>()->statusbarDateType.Get());
    std::exchange(m_describing, {}).request_stop();
    Workers().Start(u"Status bar"_s,
        [=, this, port = Port(), selection = m_list->GetSelection(), stop = m_describing.get_token()](auto&) {
            const QStringList facts
                = QStringList(items) + (selection.IsEmpty() ? QStringList() : DescribeSelection(selection, date, stop));
            port.Post([this, facts, stop] {
                if (!stop.stop_requested())
                    StatusBar()->SetFacts(facts);
            });
        });
}

// ---- What others ask

CDirRefTable CMediaFrameWnd::GetEntries(EntrySource /*source*/, Which which) const
{
    return !m_list ? CDirRefTable() : which == Which::All ? m_list->GetEntries() : m_list->GetSelection();
}

int CMediaFrameWnd::GetSelectedCount(EntrySource /*source*/) const
{
    return m_list ? m_list->GetSelectedCount() : 0;
}

DirEntryRefCountPtr CMediaFrameWnd::GetFocusedEntry(EntrySource /*source*/) const
{
    return m_list ? m_list->GetFocusedItem() : DirEntryRefCountPtr();
}

CSelectionProperties CMediaFrameWnd::GetSelectionProperties(EntrySource /*source*/) const
{
    return m_list ? m_list->GetSelectionFacts() : CSelectionProperties();
}

void CMediaFrameWnd::SelectEntries(const CDirRefTable& entries)
{
    m_list->SelectWhenListed(entries);
}

// ---- News

void CMediaFrameWnd::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (notification && notification->code == orv::Notification::DatabaseAssetUpdated)
        m_filter->NoteChange();
}

void CMediaFrameWnd::OnDirEntriesAdded(const CDirRefTable& /*entries*/) // any thread
{
    Port().Post([this] {
        if (m_filter)
            m_filter->NoteChange();
    });
}

void CMediaFrameWnd::OnDirEntriesDeleted(const CDirRefTable& entries)
{
    if (m_filter)
        m_filter->Forget(entries.Filter([](const IDirEntry& entry) { return !entry.Exists(); }));
}

void CMediaFrameWnd::OnDirEntriesChanged(const CDirRefTable& entries)
{
    if (!m_list)
        return;
    m_list->RedrawEntries(entries);
    m_filter->NoteChange(); // another rating may lead out of the list
    UpdateStatusBar();
}

// Turned, they are as wide as they were high.
void CMediaFrameWnd::OnDirEntriesReplaced(const CDirRefTable& /*entries*/)
{
    if (m_filter && m_listing)
        m_filter->ArrangeSoon();
}

void CMediaFrameWnd::OnDirEntrySwapped(const DirEntryRefCountPtr& /*old*/, const DirEntryRefCountPtr& /*by*/)
{
    if (m_filter)
        m_filter->NoteChange();
}

void CMediaFrameWnd::OnOptionsUpdated(uint64_t changes, bool /*rescan*/)
{
    if (!m_filter)
        return;
    Notify(orv::Notification::OptionsUpdated);
    m_bar->Follow();
    if (changes & (OptionsChanged::MediaMode | OptionsChanged::Exclusions))
        Refresh();
}
