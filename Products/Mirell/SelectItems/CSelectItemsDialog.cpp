#include "Products/Mirell/SelectItems/CSelectItemsDialog.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Controls/CBaseTreeCtrl.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/Places/CFolderTree.h"
#include "Products/Mirell/SelectItems/CChosenItems.h"
#include "Products/Mirell/SelectItems/CItemPreview.h"
#include "Products/Mirell/SelectItems/CSelectItemsFileList.h"
#include "Products/Mirell/Shell/CSelectionProperties.h"
#include "Products/Mirell/Trees/CCategoryTree.h"

#include <QPushButton>
#include <QShortcut>
#include <QSplitter>
#include <QStackedWidget>
#include <QTabBar>
#include <QToolButton>
#include <QVBoxLayout>

using orv::Str;

namespace {

constexpr QSize s_size(1080, 760);
constexpr int s_treeWidth = 260;

} // namespace

CSelectItemsDialog::CSelectItemsDialog(
    IBrowser& source, QWidget* owner, const QString& title, const QString& action, const ItemFilter& filter)
    : CMirellDialog(owner, title, s_size.width())
    , m_source(source)
    , m_browse(*source.GetDataManager())
{
    resize(s_size);
    OnMsg<BrowseCompletedMsg>([this](auto& message) { OnBrowseCompleted(message); });
    m_browse.SetViewFilter({.RegroupListing = [filter](CGroupTable& groups, const CDirRefTable& entries) {
        if (const CDirRefTable offered = filter.Filter(entries); !offered.IsEmpty())
            groups.AddEntries(offered);
    }});

    auto* lists = new QSplitter(Qt::Vertical);
    lists->addWidget(MakeOffer());
    m_choice = new CChosenItems(*this);
    m_choice->List().GetListCtrl()->SetEmptyMessage(Str(268007, "Choose pictures above, or drag them here."));
    lists->addWidget(m_choice);
    lists->setStretchFactor(0, 3);
    lists->setStretchFactor(1, 2);
    lists->setChildrenCollapsible(false);
    auto* all = new QSplitter;
    all->addWidget(MakeTrees());
    all->addWidget(lists);
    all->setSizes({s_treeWidth, s_size.width() - s_treeWidth});
    all->setStretchFactor(1, 1);
    all->setChildrenCollapsible(false);
    for (QSplitter* splitter : {all, lists})
        splitter->setHandleWidth(Look::GroupGap);
    Body()->addWidget(all, 1);
    QPushButton* const accept = SetAction(action);
    const auto update = [=, this] { accept->setEnabled(m_hadChoice || m_choice->List().GetItemCount() > 0); };
    connect(m_choice, &CChosenItems::Changed, this, update);
    update();

    connect(m_offer.get(), &IFileList::SelectionChanged, this, &CSelectItemsDialog::UpdateButtons);
    connect(m_offer.get(), &IFileList::FocusedEntryChanged, this, &CSelectItemsDialog::UpdateButtons);
    UpdateButtons();
    m_folderView->setFocus();
}

CSelectItemsDialog::~CSelectItemsDialog()
{
    m_port.Close();
    m_browse.CancelAll();
    m_threads.QuitAll(true);
    delete m_offer->GetListCtrl(); // before the controller that it asks
    delete m_choice;               // which asks this window
}

// What it is made of

QWidget* CSelectItemsDialog::MakeTrees()
{
    m_folders = new CFolderTree(*GetDataManager(), *GetOptions(), this);
    m_folderView = new CBaseTreeCtrl(this);
    m_folderView->setModel(m_folders);
    m_folderView->MakeChooser(Str(984, "Folders"));
    connect(m_folderView, &CBaseTreeCtrl::SelectionChosen, this, [this] {
        m_folders->NavigateTo({}, {}); // whoever chooses doesn't want to be led elsewhere any more
        if (const DirEntryRefCountPtr folder = m_folders->GetEntry(m_folderView->currentIndex()))
            OnFoldersSelected(CDirRefTable({folder}));
    });
    m_catalog = new CCategoryTree(*GetDataManager(), this);
    m_catalogView = new CBaseTreeCtrl(this);
    m_catalogView->setModel(m_catalog);
    m_catalogView->MakeChooser(Str(985, "Catalog"));
    connect(m_catalogView, &CBaseTreeCtrl::SelectionChosen, this, &CSelectItemsDialog::ShowCatalogItem);

    auto* tabs = new QTabBar;
    tabs->addTab(Str(984, "Folders"));
    tabs->addTab(Str(985, "Catalog"));
    tabs->setExpanding(true);
    tabs->setDrawBase(false);
    auto* pages = new QStackedWidget;
    pages->addWidget(m_folderView);
    pages->addWidget(m_catalogView);
    connect(tabs, &QTabBar::currentChanged, this, [this, tabs, pages](int index) {
        const bool isByKeyboard = tabs->hasFocus();
        pages->setCurrentIndex(index);
        if (!isByKeyboard)
            pages->currentWidget()->setFocus();
        if (m_catalog->rowCount() == 0)
            ReadCatalog();
    });
    auto* side = new QWidget;
    auto* column = new QVBoxLayout(side);
    column->setContentsMargins({});
    column->setSpacing(Look::RowGap);
    column->addWidget(tabs);
    column->addWidget(pages, 1);
    return side;
}

QWidget* CSelectItemsDialog::MakeOffer()
{
    m_offer = std::make_unique<CSelectItemsFileList>(*this, CSelectItemsFileList::Role::Offer, this);
    CAdvancedFileListCtrl* const list = m_offer->GetListCtrl();
    list->setAccessibleName(Str(268001, "Pictures to choose from"));
    m_add = PushButton(Str(268002, "Choose"));
    m_add->setToolTip(Str(268003, "Put the selected pictures below (Insert)"));
    connect(m_add, &QPushButton::clicked, this, &CSelectItemsDialog::AddSelected);
    connect(list, &GroupingListView::Activated, this, &CSelectItemsDialog::AddSelected);
    connect(new QShortcut(Qt::Key_Insert, list, nullptr, nullptr, Qt::WidgetWithChildrenShortcut),
        &QShortcut::activated, this, &CSelectItemsDialog::AddSelected);
    auto* all = TextButton(QStringLiteral("check2-all"), Str(268004, "Select all"));
    connect(all, &QToolButton::clicked, list, &GroupingListView::SelectAll);
    m_preview = TextButton(QStringLiteral("eye"), Str(268005, "Look at it"));
    connect(m_preview, &QToolButton::clicked, this, [this] { CItemPreview::Open(*m_offer, this); });
    auto* buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    buttons->addWidget(m_add);
    buttons->addWidget(all);
    buttons->addWidget(m_preview);
    buttons->addStretch();
    auto* offer = new QWidget;
    auto* column = new QVBoxLayout(offer);
    column->setContentsMargins({});
    column->setSpacing(Look::RowGap);
    column->addWidget(list, 1);
    column->addLayout(buttons);
    return offer;
}

void CSelectItemsDialog::UpdateButtons()
{
    m_add->setEnabled(!m_choice->List().FilterEntries(m_offer->GetSelection()).IsEmpty());
    const DirEntryRefCountPtr focused = m_offer->GetFocusedItem();
    m_preview->setEnabled(focused && IsStillPicture(*focused));
}

// Browsing

void CSelectItemsDialog::ShowFolder(const DirEntryRefCountPtr& folder)
{
    OnFoldersSelected(CDirRefTable({folder}));
    m_folders->NavigateTo(folder, [this](const QModelIndex& index) {
        m_folderView->setCurrentIndex(index);
        m_folderView->scrollTo(index);
    });
}

void CSelectItemsDialog::OnFoldersSelected(const CDirRefTable& folders, bool withSubfolders)
{
    CBrowseParam param;
    param.entries = folders;
    param.withSubfolders = withSubfolders;
    Browse(param);
}

void CSelectItemsDialog::ReadCatalog()
{
    m_threads.QuitAll(false);
    m_threads.Start(QStringLiteral("Read catalog tree"), [this, port = m_port, data = GetDataManager()](auto& quit) {
        CatalogBranches branches = CCategoryTree::ReadCatalog(*data);
        std::erase_if(branches, [](const auto& branch) { return branch.item.id == CCategoryTree::SavedSearches; });
        constexpr int collections = orv::TextId(23431, "Collections");
        branches.push_back(
            {{CatalogKind::Heading, collections, Str(collections)}, ReadBranches(*data, CatalogKind::Collection)});
        port.Post([this, branches, stop = quit.GetStopToken()] {
            if (!stop.stop_requested())
                m_catalog->Show(branches);
        });
    });
}

void CSelectItemsDialog::ShowCatalogItem()
{
    const CatalogTreeItem item = m_catalog->GetItem(m_catalogView->currentIndex());
    if (item.IsHeading())
        return;
    CBrowseParam param;
    param.kind = CBrowseParam::Kind::Query;
    param.query = MakeItemQuery(item);
    param.query.withSubcategories = GetOptions()->Get<orv::CCategoryTreeOptions>()->categoryTreeIncludeSubCategories;
    Browse(param);
}

void CSelectItemsDialog::Browse(CBrowseParam param)
{
    param.hiddenToo = GetOptions()->Get<orv::CFileListOptions>()->showHiddenFiles;
    param.viewData.sort = m_offer->GetSort();
    param.viewData.showOverlays = true;
    m_job = m_browse.Browse(param, {*this, m_port});
    m_offer->GetListCtrl()->ShowBusyIndicator(true);
}

void CSelectItemsDialog::OnBrowseCompleted(const BrowseCompletedMsg& message)
{
    if (message.job != m_job)
        return;
    const QString fault = m_job->GetFault();
    m_offer->GetListCtrl()->SetEmptyMessage(fault.isEmpty() ? Str(268012, "There are no pictures here.") : fault);
    const auto groups = m_job->GetGroups();
    m_offer->SetListing(groups ? groups : std::make_shared<CGroupTable>());
    m_offer->GetListCtrl()->ShowBusyIndicator(false);
    UpdateButtons();
}

// Choosing

void CSelectItemsDialog::Choose(const CDirRefTable& entries)
{
    m_choice->Add(entries);
    m_hadChoice = m_choice->List().GetItemCount() > 0;
}

CDirRefTable CSelectItemsDialog::GetChosenEntries() const
{
    return m_choice->GetEntries();
}

QStringList CSelectItemsDialog::GetChosenPaths() const
{
    QStringList paths;
    for (const DirEntryRefCountPtr& entry : GetChosenEntries())
        paths.append(entry->GetPath());
    return paths;
}

void CSelectItemsDialog::AddSelected()
{
    m_choice->Add(m_offer->GetSelection());
}

void CSelectItemsDialog::reject()
{
    if (!CItemPreview::EndAt(this))
        CMirellDialog::reject();
}
