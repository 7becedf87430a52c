#include "Products/Mirell/Maintenance/Folders/CDBFolderMaintenance.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/MissingFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/Charts/CMirellChartPieContainerCtrl.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/Help.h"
#include "Products/Mirell/Maintenance/Wizard/CCheckWizard.h"

#include <QAction>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QToolButton>
#include <QTreeWidget>
#include <QVBoxLayout>

using namespace orv;
using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;
using Kind = CatalogFolder::Kind;

namespace {

constexpr int Width = 780, TreeHeight = 320, HelpTopic = 4600;
constexpr QSize ChartSize(360, 130);

double ToMegabytes(uint64_t bytes)
{
    return static_cast<double>(bytes) / (1024 * 1024);
}

bool AskAboutUnread(QWidget* owner, const MovedFiles& moved)
{
    return MirellMessageBox(owner,
               DescribeUnread(moved) + u"\n\n"_s + Str(281044, "Remove the missing folders from the catalog all"),
               MessageButtons::OkCancel, MessageIcon::Question,
               {.action = Str(281063, "Remove"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

} // namespace

CDBFolderMaintenance::CDBFolderMaintenance(QWidget* owner, CDataManager& dataManager)
    : CMirellDialog(owner, Str(6402, "Folders in the catalog"), Width)
    , m_dataManager(dataManager)
    , m_database(*dataManager.GetDatabase())
    , m_tree(new QTreeWidget)
    , m_facts(Note({}))
    , m_sizes(new CMirellChartPieContainerCtrl)
    , m_cancel(PushButton(Str(17421, "Cancel")))
    , m_close(PushButton(Str(281050, "Close"), ButtonKind::Default))
{
    m_tree->setAccessibleName(windowTitle());
    m_tree->setMinimumHeight(TreeHeight);
    m_tree->setUniformRowHeights(true);
    m_tree->setHeaderLabels({Str(280030, "Folder"), Str(281051, "State"), Str(281052, "Thumbnails")});
    m_tree->header()->setStretchLastSection(false);
    m_tree->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    m_tree->setContextMenuPolicy(Qt::ActionsContextMenu);
    connect(m_tree, &QTreeWidget::itemExpanded, this, &CDBFolderMaintenance::FillChildren);
    connect(m_tree, &QTreeWidget::itemSelectionChanged, this, &CDBFolderMaintenance::UpdateActions);
    Body()->addWidget(m_tree, 1);
    AddActions();
    m_facts->setWordWrap(true);
    m_sizes->setFixedSize(ChartSize);
    m_sizes->setAccessibleName(Str(281066, "Size of the catalog"));
    m_sizes->SetUnit(Str(3011, "MB"), Str(3011, "MB"));
    auto* const about = new QHBoxLayout;
    about->addWidget(m_facts, 1);
    about->addWidget(m_sizes);
    Body()->addLayout(about);
    QToolButton* const help = IconButton(u"question-circle"_s, Str(162158, "Help"));
    connect(help, &QToolButton::clicked, this, [] { ShowHelp(HelpTopic); });
    connect(m_cancel, &QPushButton::clicked, this, &QDialog::reject);
    connect(m_close, &QPushButton::clicked, this, &QDialog::reject);
    SetButtons({help, nullptr, m_cancel, m_close});
    Reload();
}

CDBFolderMaintenance::~CDBFolderMaintenance()
{
    m_port.Close();
}

void CDBFolderMaintenance::reject()
{
    if (!m_isBusy)
        return CMirellDialog::reject();
    if (std::exchange(m_isCancellable, false)) {
        m_wasCancelled = true;
        m_worker.Cancel(); // and then the folders are shown again
        UpdateActions();
    }
}

void CDBFolderMaintenance::keyPressEvent(QKeyEvent* event)
{
    if (!m_wasCancelled || !m_hasChanged) // else a second Escape or Enter would start the program again
        CMirellDialog::keyPressEvent(event);
}

void CDBFolderMaintenance::AddActions()
{
    auto* const row = new QHBoxLayout;
    const auto add = [&](const QString& text, void (CDBFolderMaintenance::*run)(), auto isPossible) {
        auto* const action = new QAction(text, this);
        connect(action, &QAction::triggered, this, run);
        m_tree->addAction(action);
        m_actions.push_back({action, isPossible});
        auto* const button = PushButton(text);
        connect(button, &QPushButton::clicked, action, &QAction::trigger);
        connect(action, &QAction::changed, button, [action, button] { button->setEnabled(action->isEnabled()); });
        row->addWidget(button);
    };
    const auto always = [](const CatalogFolder&) { return true; };
    add(Str(281053, "New location…"), &CDBFolderMaintenance::ChooseNewPlace, [](const CatalogFolder& folder) {
        return folder.isMovable && (folder.kind == Kind::Folder || folder.kind == Kind::Disk)
            && (!folder.isDiskThere || folder.isMissing || folder.isUnchecked);
    });
    add(Str(281054, "Remove missing folders…"), &CDBFolderMaintenance::RemoveMissing,
        [this](const CatalogFolder& folder) { return HasBelow(folder, &CatalogFolder::isMissing); });
    add(Str(281055, "Remove from the catalog…"), &CDBFolderMaintenance::Remove, always);
    add(Str(281056, "Delete thumbnails…"), &CDBFolderMaintenance::DeleteThumbnails,
        [this](const CatalogFolder& folder) { return HasBelow(folder, &CatalogFolder::hasThumbnails); });
    row->addStretch();
    add(Str(281057, "Check and optimise…"), &CDBFolderMaintenance::Check, always);
    Body()->addLayout(row);
}

// --- The tree

void CDBFolderMaintenance::Reload()
{
    m_isBusy = true;
    m_facts->setText(Str(6283, "Reading the catalog…"));
    UpdateActions();
    m_worker.Run([this, port = m_port, &database = m_database](const std::stop_token& stop) {
        std::optional<CatalogFolders> read;
        static_cast<void>(FinishOrExplain([&] { read = ReadCatalogFolders(database, stop); }));
        port.Post([this, read = std::move(read)]() mutable { ShowFolders(std::move(read)); });
    });
}

void CDBFolderMaintenance::ShowFolders(std::optional<CatalogFolders> read)
{
    m_isBusy = false;
    if (!read) {
        m_facts->setText(Str(281058, "The folders couldn't be read. Another program uses"));
        return UpdateActions();
    }
    const int64_t chosen = GetChosen() ? GetChosen()->folderID : 0;
    m_all = std::move(*read);
    m_tree->clear();
    auto* const top = new QTreeWidgetItem(m_tree);
    top->setData(0, Qt::UserRole, 0);
    FillChildren(top);
    top->setExpanded(true);
    for (int i = 0; i < top->childCount(); ++i)
        for (QTreeWidgetItem* item = top->child(i); item; item = item->childCount() == 1 ? item->child(0) : nullptr)
            item->setExpanded(true); // down to where there is a choice
    m_tree->setCurrentItem(top);

    // Back to where the person was, when it is still there; else to what needs a look.
    auto found = chosen != 0 ? std::ranges::find(m_all.folders, chosen, &CatalogFolder::folderID) : m_all.folders.end();
    if (found == m_all.folders.end())
        found = std::ranges::find(m_all.folders, true, &CatalogFolder::isMissing);
    if (found != m_all.folders.end()) {
        const auto index = static_cast<size_t>(found - m_all.folders.begin());
        const std::function<bool(QTreeWidgetItem*)> reveal = [&](QTreeWidgetItem* item) {
            const auto own = item->data(0, Qt::UserRole).toULongLong();
            if (own == index) {
                m_tree->setCurrentItem(item);
                return true;
            }
            if (!HasBelow(
                    m_all.folders[own], [&](const CatalogFolder& each) { return each.folderID == found->folderID; }))
                return false;
            FillChildren(item);
            for (int i = 0; i < item->childCount(); ++i)
                if (reveal(item->child(i)))
                    return true;
            return false;
        };
        reveal(top);
    }

    const auto count = std::ranges::count(m_all.folders, Kind::Folder, &CatalogFolder::kind);
    const auto missing = std::ranges::count(m_all.folders, true, &CatalogFolder::isMissing);
    m_facts->setText(Str(281059, "%1 folders, %2 of them missing. The catalog takes %3")
                         .arg(FormatNumberForLocale(count), FormatNumberForLocale(missing), FormatByteSize(m_all.bytes),
                             FormatNumberForLocale(m_all.thumbnailCount), FormatByteSize(m_all.thumbnailBytes)));
    m_sizes->SetParts({{Str(281052, "Thumbnails"), ToMegabytes(m_all.thumbnailBytes)},
        {Str(281067, "All the rest"), ToMegabytes(m_all.bytes - m_all.thumbnailBytes)}});
    UpdateActions();
}

// Children come when they are looked at: there may be tens of thousands.
void CDBFolderMaintenance::FillChildren(QTreeWidgetItem* item)
{
    const CatalogFolder& folder = m_all.folders[item->data(0, Qt::UserRole).toULongLong()];
    if (item->text(0).isEmpty()) {
        item->setText(0, ToDisplayName(folder.name));
        if (!folder.icon.isEmpty())
            item->setIcon(0, TintedIcon(folder.icon, Look::Dim()));
    }
    if (item->childCount() > 0)
        return;
    for (const size_t index : folder.children) {
        const CatalogFolder& child = m_all.folders[index];
        auto* const added = new QTreeWidgetItem(item, {ToDisplayName(child.name)});
        added->setData(0, Qt::UserRole, qulonglong{index});
        added->setToolTip(0, ToDisplayName(child.path));
        if (!child.icon.isEmpty())
            added->setIcon(0, TintedIcon(child.icon, Look::Dim()));
        if (child.isMissing)
            added->setText(1, Str(281060, "Missing"));
        else if (child.kind == Kind::Disk && !child.isDiskThere)
            added->setText(1, Str(281061, "Not connected"));
        if (child.hasThumbnails)
            added->setText(2, Str(6141, "Yes"));
        added->setChildIndicatorPolicy(
            child.children.empty() ? QTreeWidgetItem::DontShowIndicator : QTreeWidgetItem::ShowIndicator);
    }
}

const CatalogFolder* CDBFolderMaintenance::GetChosen() const
{
    const QTreeWidgetItem* const item = m_tree->currentItem();
    const auto index = item ? item->data(0, Qt::UserRole).toULongLong() : m_all.folders.size();
    return index < m_all.folders.size() ? &m_all.folders[index] : nullptr;
}

bool CDBFolderMaintenance::HasBelow(
    const CatalogFolder& top, const std::function<bool(const CatalogFolder&)>& test) const
{
    return test(top)
        || std::ranges::any_of(top.children, [&](size_t child) { return HasBelow(m_all.folders[child], test); });
}

std::vector<CatalogFolder> CDBFolderMaintenance::GetTree(
    const CatalogFolder& top, const std::function<bool(const CatalogFolder&)>& test) const
{
    std::vector<CatalogFolder> tree;
    const auto add = [&](const auto& self, const CatalogFolder& folder) -> void {
        if (test(folder))
            tree.push_back(folder);
        for (const size_t child : folder.children)
            self(self, m_all.folders[child]);
    };
    add(add, top);
    return tree;
}

void CDBFolderMaintenance::UpdateActions()
{
    const CatalogFolder* const chosen = GetChosen();
    for (const auto& [action, isPossible] : m_actions)
        action->setEnabled(!m_isBusy && chosen && isPossible(*chosen));
    m_cancel->setVisible(m_isCancellable);
    m_close->setEnabled(!m_isBusy);
    m_close->setText(m_hasChanged ? Str(280084, "Restart") : Str(281050, "Close"));
}

// --- What can be done with them

void CDBFolderMaintenance::Run(
    const QString& text, std::function<bool(const std::stop_token&)> work, const QString& failure)
{
    m_isBusy = true;
    m_wasCancelled = false;
    m_facts->setText(text);
    UpdateActions();
    m_worker.Run([this, port = m_port, work = std::move(work), failure](const std::stop_token& stop) {
        bool isDone = false;
        const QString trouble = FinishOrExplain([&] { isDone = work(stop) || stop.stop_requested(); });
        port.Post([this, isDone, trouble, failure] {
            m_isCancellable = false;
            if (!isDone)
                MirellMessageBox(this,
                    !trouble.isEmpty()      ? trouble
                        : failure.isEmpty() ? Str(281062, "Some of it couldn't be done. Another program may")
                                            : failure);
            Reload();
        });
    });
}

void CDBFolderMaintenance::Remove()
{
    if (MirellMessageBox(this, Str(11418, "Remove the selected item and its subfolders from"), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(281063, "Remove"), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return;
    m_hasChanged = true;
    const CatalogFolder chosen = *GetChosen();
    const std::vector<CatalogFolder> removed = chosen.kind == Kind::Folder
        ? std::vector{chosen}
        : GetTree(chosen, [](const CatalogFolder& folder) { return folder.kind == Kind::Disk; });
    Run(Str(6285, "Removing from the catalog…"), [&database = m_database, removed](const std::stop_token&) {
        bool isDone = true;
        for (const CatalogFolder& folder : removed)
            isDone = RemoveFolderFromCatalog(database, folder.folderID)
                && (folder.kind == Kind::Folder || database.Do(Request::DeleteFolderRoot, folder.rootID)) && isDone;
        return isDone;
    });
}

void CDBFolderMaintenance::RemoveMissing()
{
    if (MirellMessageBox(this, Str(11419, "Remove all missing folders below the selected"), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(281063, "Remove"), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return;
    const std::vector<CatalogFolder> missing = GetTree(*GetChosen(), &CatalogFolder::isMissing);
    m_isCancellable = true; // all disks are searched for what others moved
    Run(Str(6286, "Removing missing folders…"),
        [this, port = m_port, &data = m_dataManager, &database = m_database, missing](const std::stop_token& stop) {
            const auto goesOn = [&](double) { return !stop.stop_requested(); };
            const auto moved = FollowMovedFiles(data, goesOn);
            if (!moved)
                return false;
            bool isAgreed = moved->unread.isEmpty();
            if (!isAgreed)
                port.Ask([&] { isAgreed = AskAboutUnread(this, *moved); });
            if (!isAgreed)
                return true;
            if (!moved->unread.isEmpty() && !FollowMovedFiles(data, goesOn)) // they may be open by now
                return false;
            port.Post([this] { m_hasChanged = true; });
            bool isDone = true;
            CDBFolderRec record;
            for (const CatalogFolder& folder : missing) // those below one that was removed have gone with it
                if (!stop.stop_requested() && !FileExists(folder.path)
                    && database.Do(Request::GetFolderInfo, folder.folderID, record))
                    isDone = RemoveFolderFromCatalog(database, folder.folderID) && isDone;
            return isDone;
        });
}

void CDBFolderMaintenance::DeleteThumbnails()
{
    if (MirellMessageBox(this, Str(11414, "Delete the thumbnails of the selected folder and"), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(281064, "Delete")})
        != MessageAnswer::Ok)
        return;
    const std::vector<CatalogFolder> folders = GetTree(*GetChosen(), &CatalogFolder::hasThumbnails);
    Run(Str(6284, "Deleting the thumbnails…"), [&database = m_database, folders](const std::stop_token&) {
        bool isDone = true;
        for (const CatalogFolder& folder : folders)
            isDone = database.Do(Request::DeleteThumbnailsInFolder, folder.folderID, false) && isDone;
        return isDone;
    });
}

void CDBFolderMaintenance::ChooseNewPlace()
{
    const CatalogFolder folder = *GetChosen();
    const QString place = BrowseForFolderDialog(
        this, GetKnownFolder(KnownFolder::Pictures), Str(6236, "Choose the new location of the"));
    if (place.isEmpty())
        return;
    m_hasChanged = true;
    Run(
        Str(281065, "Moving the records…"),
        [&database = m_database, folder, place](const std::stop_token&) {
            return folder.kind == Kind::Disk ? database.Do(Request::RebindFolderRoot, folder.rootID, place)
                                             : database.Do(Request::RebindFolderTo, folder.folderID, place);
        },
        Str(6319, "The new location couldn't be saved. Check that the"));
}

void CDBFolderMaintenance::Check()
{
    CCheckWizard wizard(this, m_dataManager);
    wizard.exec();
    m_hasChanged = m_hasChanged || wizard.HasRemoved();
    Reload();
}
