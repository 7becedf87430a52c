#include "Products/Mirell/Online/Browser/COnlineBrowser.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/COnlineOptions.h"
#include "Common/Settings/CThumbnailOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CThumbSizeCtrl.h"
#include "Products/Mirell/Online/Browser/COnlineFileListController.h"
#include "Products/Mirell/Online/Browser/COnlineFolderTree.h"
#include "Products/Mirell/Online/Browser/COnlineFolderTreeCtrl.h"
#include "Products/Mirell/Online/Frame/COnlineFilePreviewDlg.h"
#include "Products/Mirell/Online/Frame/UploadTypes.h"
#include "Products/Mirell/Online/Model/COnlineAccountInfo.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"
#include "Products/Mirell/ViewFilter/CViewFilterCtrl.h"

#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QPointer>
#include <QSplitter>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::COnlineOptions;
using orv::Str;

namespace {

constexpr int s_treeWidth = 250, s_barHeight = 36;
constexpr auto s_treeState = "OnlineFolders"_L1, s_halves = "TreeAndList"_L1;

} // namespace

COnlineBrowser::COnlineBrowser(IManageHost& local, COnlineAccountInfo& account)
    : m_local(local)
    , m_account(account)
    , m_options(QString::fromUtf16(orv::ApplicationKeyPath) + u"\\OnlineStorage"_s)
    , m_browseManager(*local.GetDataManager())
    , m_list(std::make_unique<COnlineFileListController>(*this))
{
    setObjectName(u"OnlineBrowser"_s);
    m_options.Get<orv::CBrowserOptions>()->simpleSearchDBOnly = false;    // the catalog knows nothing of these files
    m_options.Get<orv::CThumbnailOptions>()->showExcludedOverlay = false; // nor is that worth a mark on each
    m_options.Get<orv::CFolderTreeOptions>()->folderTreeShowExcludedOverlay = false;
    CreateContent();
    connect(&account, &COnlineAccountInfo::ProfileChanged, this, &COnlineBrowser::ShowAccount);
    connect(&account, &COnlineAccountInfo::SignedIn, this, &COnlineBrowser::Open);
}

COnlineBrowser::~COnlineBrowser()
{
    m_browseManager.CancelAll();
    m_tree->GetState().Save(GetSectionKey(), s_treeState);
    GetSectionKey().SetBinary(s_halves, m_halves->saveState());
    // Whoever asks goes first: the tree and the path ask the filter, which tells the list.
    m_commands.reset();
    qDeleteAll(findChildren<CViewFilterCtrl*>());
    delete std::exchange(m_tree, nullptr);
    m_filter.reset();
}

void COnlineBrowser::CreateContent()
{
    QWidget* const files = m_list->CreateWindows(this);
    m_filter = std::make_unique<CViewFilter>(*this);
    m_folders = new COnlineFolderTree(*GetDataManager(), m_options, nullptr);
    m_tree = new COnlineFolderTreeCtrl(*this, m_folders, this);
    m_tree->setAccessibleName(Str(21704, "Online folders"));
    m_tree->RestoreState(TreeState::Load(GetSectionKey(), s_treeState));
    m_commands = std::make_unique<COnlineCommandHandler>(*this, *m_tree, *m_list);

    auto* const way = new QWidget;
    way->setFixedHeight(s_barHeight);
    auto* const wayRow = new QVBoxLayout(way);
    wayRow->setContentsMargins(0, 0, 0, 0);
    wayRow->addWidget(new CViewFilterCtrl(*this, way));
    auto* const right = new QWidget;
    auto* const column = new QVBoxLayout(right);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(way);
    column->addWidget(files, 1);
    column->addWidget(MakeFootBar());

    m_halves = new QSplitter;
    m_halves->setChildrenCollapsible(false);
    m_halves->addWidget(m_tree);
    m_halves->addWidget(right);
    m_halves->setStretchFactor(1, 1);
    m_halves->setSizes({s_treeWidth, 4 * s_treeWidth});
    if (const auto kept = GetSectionKey().QueryValue(s_halves))
        m_halves->restoreState(*kept);
    auto* const all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->addWidget(m_halves);
    setFocusProxy(m_list->GetListCtrl());

    for (const auto changed : {&IFileList::SelectionChanged, &IFileList::Listed})
        connect(m_list.get(), changed, this, &COnlineBrowser::MeantEntriesChanged);
    connect(m_tree, &CBaseTreeCtrl::TargetChanged, this, &COnlineBrowser::MeantEntriesChanged);
    connect(m_filter.get(), &CViewFilter::StateChanged, this, &COnlineBrowser::MeantEntriesChanged);
    connect(qApp, &QApplication::focusChanged, this, [this](const QWidget* old, const QWidget* now) {
        if (m_tree && (old == m_tree || now == m_tree)) // see GetMeantEntries
            Q_EMIT MeantEntriesChanged();
    });
    connect(m_filter.get(), &CViewFilter::BrowsingChanged, this, [this](bool isBrowsing) {
        m_list->ShowBusyIndicator(isBrowsing);
        if (isBrowsing)
            m_list->SetEmptyMessage(Str(21776, "Loading…"));
    });
}

// What the account has room for, and how pictures go up.
QWidget* COnlineBrowser::MakeFootBar()
{
    auto* const bar = new QWidget;
    auto* const row = new QHBoxLayout(bar);
    row->setContentsMargins(Look::PaneMargin, 0, Look::PaneMargin, 0);
    row->setSpacing(Look::Step * 2);
    bar->setFixedHeight(s_barHeight);
    m_space = Note({});
    m_space->setWordWrap(false);
    m_space->setObjectName(u"OnlineSpace"_s);
    m_uploadType = MakeUploadTypeBox();
    m_uploadType->setObjectName(u"OnlineUploadType"_s);
    m_uploadType->setFocusPolicy(Qt::TabFocus);
    auto* const caption = new QLabel(Str(21873, "Upload size"));
    caption->setBuddy(m_uploadType);
    row->addWidget(m_space);
    row->addStretch();
    row->addWidget(caption);
    row->addWidget(m_uploadType);
    row->addWidget(new CThumbSizeCtrl(*m_list, bar));
    connect(m_uploadType, &QComboBox::activated, this,
        [this] { m_account.Options().Get<COnlineOptions>()->uploadType = m_uploadType->currentData().toInt(); });
    ShowUploadType();
    ShowAccount();
    return bar;
}

void COnlineBrowser::ShowUploadType()
{
    m_uploadType->setCurrentIndex(m_uploadType->findData(m_account.Options().Get<COnlineOptions>()->uploadType.Get()));
}

void COnlineBrowser::ShowAccount()
{
    if (!m_account.IsSignedIn())
        return m_space->clear();
    const COnlineAccountProfile& account = m_account.GetProfile();
    const auto size = [](int64_t bytes) { return orv::FormatByteSize(uint64_t(std::max<int64_t>(0, bytes))); };
    m_space->setText(
        Str(295134, "%1 of %2 free").arg(size(account.totalSpace - account.usedSpace), size(account.totalSpace))
        + u" · "_s + Str(295135, "Files: %1").arg(orv::FormatNumberForLocale(account.fileCount)));
}

// ---- The storage

void COnlineBrowser::Open()
{
    COnlineModel* const model = COnlineModel::Get();
    if (!model)
        return;
    if (m_model != model)
        FollowModel(*model);
    m_folders->RefreshTop();
    if (const DirEntryRefCountPtr root = model->GetRoot(); root && m_filter->GetSingleFolder() != root)
        m_filter->OpenOnly(model->GetShownFolder() ? model->GetShownFolder() : root);
    m_tree->expandToDepth(0);
}

void COnlineBrowser::FollowModel(COnlineModel& model)
{
    m_model = &model;
    connect(&model, &COnlineModel::TreeReplaced, this, [this] {
        m_currentFolder = {};
        m_folders->RefreshTop();
        m_list->SetListing(std::make_shared<CGroupTable>()); // nobody else sees what somebody had
        Open();
    });
    connect(&model, &COnlineModel::ShownFolderChanged, this, [this, &model] { // from a page of the service
        if (const DirEntryRefCountPtr folder = model.GetShownFolder(); folder && folder != m_currentFolder)
            m_filter->SetFolders(CDirRefTable({folder}));
    });
    connect(&model, &COnlineModel::ItemsChanged, this, [this](const CDirRefTable& items) {
        m_list->RedrawEntries(items);
        m_folders->ShowStates();
        Q_EMIT MeantEntriesChanged();
    });
    connect(&model, &COnlineModel::SyncListChanged, this, [this] {
        m_list->GetListCtrl()->viewport()->update();
        m_folders->ShowStates();
    });
}

// ---- IBrowser

CModeFrameWnd* COnlineBrowser::GetFrameWnd()
{
    return m_local.GetFrameWnd();
}

CDataManager* COnlineBrowser::GetDataManager()
{
    return m_local.GetDataManager();
}

IFileList* COnlineBrowser::GetFileListController()
{
    return m_list.get();
}

orv::RegKey COnlineBrowser::GetSectionKey() const
{
    return {orv::RegRoot::User, m_options.GetKeyPath()};
}

// What was typed or dropped may lie on this computer: that is for the other half.
void COnlineBrowser::OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders)
{
    if (std::ranges::all_of(folders, [](const auto& folder) { return COnlineModel::IsOnline(*folder); }))
        m_filter->SetFolders(folders, withSubfolders);
    else
        m_local.OnFoldersSelected(folders, withSubfolders);
}

void COnlineBrowser::OnSearchSelected(const CatalogQuery& query, const QString& text)
{
    m_filter->Search(query, text);
}

void COnlineBrowser::OnHistoryInvoked(const CHistoryItem& item)
{
    m_filter->InvokeHistory(item);
}

void COnlineBrowser::OnBrowseCancelled()
{
    m_filter->CancelBrowse();
}

CDirRefTable COnlineBrowser::GetBrowsedFolders() const
{
    return m_filter->GetState().folders;
}

DirEntryRefCountPtr COnlineBrowser::GetSingleFolder() const
{
    return m_filter->GetSingleFolder();
}

void COnlineBrowser::SetCurrentFolder(const DirEntryRefCountPtr& folder)
{
    if (std::exchange(m_currentFolder, folder) == folder)
        return;
    if (m_model && folder)
        m_model->Browse(folder);
    Notify(orv::Notification::FolderChangedByFrame);
}

CDirRefTable COnlineBrowser::GetMeantEntries(Which which) const
{
    if (m_tree->hasFocus())
        return CDirRefTable({m_tree->GetTargetFolder()});
    return which == Which::All ? m_list->GetEntries() : m_list->GetSelection();
}

CDirRefTable COnlineBrowser::GetEntries(EntrySource source, Which which) const
{
    return source == EntrySource::CurrentFolder ? CDirRefTable({m_currentFolder})
        : source == EntrySource::Selection      ? GetMeantEntries(which)
        : which == Which::All                   ? m_list->GetEntries()
                                                : m_list->GetSelection();
}

int COnlineBrowser::GetSelectedCount(EntrySource /*source*/) const
{
    return m_list->GetSelectedCount();
}

DirEntryRefCountPtr COnlineBrowser::GetFocusedEntry(EntrySource /*source*/) const
{
    return m_list->GetFocusedItem();
}

CSelectionProperties COnlineBrowser::GetSelectionProperties(EntrySource /*source*/) const
{
    return m_list->GetSelectionFacts();
}

void COnlineBrowser::SelectEntries(const CDirRefTable& entries)
{
    m_list->SelectWhenListed(entries);
}

void COnlineBrowser::OpenSelectionInViewer(const CDirRefTable& entries, int index)
{
    if (const DirEntryRefCountPtr file = entries.GetAt(index))
        Preview(file);
}

void COnlineBrowser::Preview(const DirEntryRefCountPtr& file)
{
    if (!m_model)
        return;
    const auto request = std::make_shared<uint32_t>();
    COnlineFilePreviewDlg dialog(
        window(), m_account.Options(), *file, m_list->FindThumbnail(file), [model = m_model, request] {
            if (model)
                model->CancelPreview(*request);
        });
    *request = m_model->LoadPreview(
        file, [shown = QPointer(&dialog)](const std::shared_ptr<orv::Image>& picture, const QString& problem) {
            if (shown)
                shown->ShowPicture(picture, problem);
        });
    dialog.exec();
    m_list->FocusList();
}

void COnlineBrowser::OnDirEntriesAdded(const CDirRefTable& entries)
{
    m_filter->OnDirEntriesAdded(entries);
}

void COnlineBrowser::OnDirEntriesDeleted(const CDirRefTable& entries)
{
    m_filter->OnDirEntriesDeleted(entries);
}

void COnlineBrowser::OnDirEntriesChanged(const CDirRefTable& entries)
{
    m_list->RedrawEntries(entries);
}

void COnlineBrowser::OnDirEntryRenamed(const DirEntryRefCountPtr& entry)
{
    m_filter->OnDirEntryRenamed(entry);
}

void COnlineBrowser::OnOptionsUpdated(uint64_t /*changes*/, bool /*rescan*/)
{
    Notify(orv::Notification::OptionsUpdated);
    ShowUploadType();
}

void COnlineBrowser::Refresh()
{
    if (m_model && m_currentFolder)
        m_model->Refresh(m_currentFolder);
    m_list->Refresh();
}

void COnlineBrowser::UpdateStatusBar()
{
    Q_EMIT MeantEntriesChanged();
}
