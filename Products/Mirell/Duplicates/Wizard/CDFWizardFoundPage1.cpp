#include "Products/Mirell/Duplicates/Wizard/CDFWizardFoundPage1.h"

#include "Common/Platform/FileName.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/List/CMirellListCtrl.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Duplicates/Wizard/ShowUnreadable.h"
#include "Products/Mirell/FileOperations/FileNames.h"
#include "Products/Mirell/FileOperations/ShellOpenFile.h"

#include <QAbstractListModel>
#include <QAction>
#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QListView>
#include <QPushButton>
#include <QRadioButton>
#include <QSplitter>

#include <numeric>

using namespace orv;

namespace {

enum Column { Name, Size, Folder, Outcome };
enum Order { Found, BySize, ByName, ByExtension, ByPath, ByCount };

constexpr int PreviewWidth = 280, OutcomeWidth = 150;

} // namespace

// There may be tens of thousands: each text is made when it is seen.
class CDFWizardFoundPage1::GroupModel : public QAbstractListModel {
public:
    GroupModel(QObject* parent, CDFinder& finder)
        : QAbstractListModel(parent)
        , m_finder(finder)
    {
    }

    void Sort(Order order)
    {
        const auto& groups = m_finder.GetGroups();
        const auto first = [&](int group) -> const CDFinderEntry& {
            return m_finder.GetEntries()[static_cast<size_t>(groups[static_cast<size_t>(group)][0])];
        };
        const auto name = [&](int group) { return GetFileNamePart(first(group).path).toCaseFolded(); };
        const auto extension = [&](int group) { return GetExtension(first(group).path).toCaseFolded(); };
        beginResetModel();
        m_order.resize(groups.size());
        std::iota(m_order.begin(), m_order.end(), 0);
        if (order == ByName || order == ByExtension || order == ByCount)
            std::ranges::stable_sort(m_order, {}, name);
        if (order == ByExtension)
            std::ranges::stable_sort(m_order, {}, extension);
        else if (order == ByCount)
            std::ranges::stable_sort(m_order, {}, [&](int group) { return groups[static_cast<size_t>(group)].size(); });
        else if (order == BySize)
            std::ranges::stable_sort(m_order, {}, [&](int group) { return first(group).size; });
        else if (order == ByPath)
            std::ranges::stable_sort(m_order, {}, [&](int group) { return first(group).path.toCaseFolded(); });
        endResetModel();
    }

    void Clear()
    {
        beginResetModel();
        m_order.clear();
        endResetModel();
    }

    [[nodiscard]] const CDupeList& GroupAt(int row) const
    {
        return m_finder.GetGroups()[static_cast<size_t>(m_order[static_cast<size_t>(row)])];
    }
    [[nodiscard]] int FindRow(const CDupeList& group) const
    {
        for (int row = 0; row < rowCount(); ++row)
            if (GroupAt(row) == group)
                return row;
        return 0;
    }

    int rowCount(const QModelIndex& parent = {}) const override
    {
        return parent.isValid() ? 0 : static_cast<int>(m_order.size());
    }
    QVariant data(const QModelIndex& index, int role) const override
    {
        if (role != Qt::DisplayRole)
            return {};
        const CDupeList& group = GroupAt(index.row());
        const QString path = m_finder.GetEntries()[static_cast<size_t>(group[0])].path;
        return Str(282030, "%1 (%2 files)")
            .arg(ToDisplayName(GetFileNamePart(path)), FormatNumberForLocale(static_cast<int64_t>(group.size())));
    }

private:
    CDFinder& m_finder;
    std::vector<int> m_order; // the group of each row
};

CDFWizardFoundPage1::CDFWizardFoundPage1(CDFinder& finder)
    : CMirellPropertyPage(Str(282016, "Duplicates"))
    , m_finder(finder)
    , m_model(new GroupModel(this, finder))
    , m_preview(new ImageView)
{
    auto* const lists = new QSplitter(Qt::Vertical);
    lists->addWidget(MakeGroups());
    lists->addWidget(MakeFiles());
    lists->setChildrenCollapsible(false);
    auto* const all = new QSplitter;
    all->addWidget(lists);
    all->addWidget(m_preview);
    all->setStretchFactor(0, 1);
    all->setStretchFactor(1, 0);
    m_preview->setMinimumWidth(PreviewWidth / 2);
    all->setSizes({1000, PreviewWidth});
    for (QSplitter* const splitter : {all, lists})
        splitter->setHandleWidth(Look::GroupGap);
    Body()->addWidget(all, 1);
}

CDFWizardFoundPage1::~CDFWizardFoundPage1()
{
    m_port.Close();
}

QWidget* CDFWizardFoundPage1::MakeGroups()
{
    m_count = Heading({});
    m_unreadable = PushButton({});
    m_unreadable->setAutoDefault(true);
    connect(m_unreadable, &QPushButton::clicked, this, [this] { ShowUnreadable(this, m_finder); });
    m_order = new QComboBox;
    m_order->addItems({Str(282031, "As found"), Str(282032, "By size"), Str(282033, "By name"),
        Str(282034, "By extension"), Str(282035, "By folder"), Str(282036, "By number of files")});
    m_order->setAccessibleName(Str(282037, "Order"));
    connect(m_order, &QComboBox::activated, this, &CDFWizardFoundPage1::SortGroups);
    m_groups = new QListView;
    m_groups->setProperty(StyleMark::Framed, true);
    m_groups->setUniformItemSizes(true);
    m_groups->setModel(m_model);
    m_groups->setAccessibleName(Str(282016, "Duplicates"));
    connect(m_groups->selectionModel(), &QItemSelectionModel::currentChanged, this, [this] { FillMemberList(); });

    auto* const part = new QWidget;
    auto* const rows = new QVBoxLayout(part);
    rows->setContentsMargins({});
    rows->setSpacing(Look::RowGap);
    auto* const top = new QHBoxLayout;
    top->addWidget(m_count);
    top->addWidget(m_unreadable);
    top->addStretch();
    top->addWidget(m_order);
    rows->addLayout(top);
    rows->addWidget(m_groups, 1);
    return part;
}

QWidget* CDFWizardFoundPage1::MakeFiles()
{
    m_files = new CMirellListCtrl({Str(32848, "Name"), Str(32849, "Size"), Str(32850, "Folder"), Str(41027, "Action")});
    m_files->setProperty(StyleMark::Framed, true);
    m_files->setAccessibleName(Str(41028, "File"));
    m_files->SetFadesTicked(true);
    m_files->setTextElideMode(Qt::ElideMiddle);
    m_files->SetTakeName([this](int row, const QString& name) { return TakeName(row, name); });
    m_files->header()->setStretchLastSection(false);
    m_files->header()->setSectionResizeMode(Folder, QHeaderView::Stretch);
    m_files->header()->resizeSection(Outcome, OutcomeWidth);
    m_files->setContextMenuPolicy(Qt::ActionsContextMenu);
    connect(m_files, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item) { OnChanged(item); });
    connect(m_files, &QTreeWidget::currentItemChanged, this, [this] { UpdatePreview(); });
    AddAction(Str(282040, "Open"), Qt::CTRL | Qt::Key_O, &CDFWizardFoundPage1::Open);
    AddAction(Str(282041, "Show in the file manager"), {}, &CDFWizardFoundPage1::OpenFolder);
    AddAction(Str(32856, "Rename"), {}, &CDFWizardFoundPage1::Rename);
    AddAction(Str(282042, "Delete"), Qt::Key_Delete, &CDFWizardFoundPage1::ToggleMark);
    AddAction(Str(282043, "Delete all others"), Qt::CTRL | Qt::Key_Delete, &CDFWizardFoundPage1::MarkOthers);

    auto* const part = new QWidget;
    auto* const rows = new QVBoxLayout(part);
    rows->setContentsMargins({});
    rows->setSpacing(Look::RowGap);
    rows->addWidget(Note(Str(282044, "Tick the files that shall go to the trash.")));
    rows->addWidget(m_files, 1);
    m_marking = new QWidget;
    m_marking->setLayout(MakeMarking());
    rows->addWidget(m_marking);
    return part;
}

QLayout* CDFWizardFoundPage1::MakeMarking()
{
    auto* const row = new QHBoxLayout;
    row->setContentsMargins({});
    row->setSpacing(Look::GroupGap);
    row->addWidget(new QLabel(Str(282045, "Tick")));
    m_markByHand = new QRadioButton(Str(282046, "By hand"));
    m_markFirst = new QRadioButton(Str(282047, "All of the first list"));
    m_markSecond = new QRadioButton(Str(282048, "All of the second list"));
    for (QRadioButton* const button : {m_markByHand, m_markFirst, m_markSecond})
        row->addWidget(button);
    row->addStretch();
    connect(m_markFirst, &QRadioButton::clicked, this, [this] { MarkList(0); });
    connect(m_markSecond, &QRadioButton::clicked, this, [this] { MarkList(1); });
    return row;
}

void CDFWizardFoundPage1::AddAction(const QString& text, const QKeySequence& key, void (CDFWizardFoundPage1::*run)())
{
    auto* const action = new QAction(text, m_files);
    action->setShortcut(key);
    action->setShortcutContext(Qt::WidgetShortcut);
    connect(action, &QAction::triggered, this, run);
    m_files->addAction(action);
}

// --- Groups

void CDFWizardFoundPage1::OnSetActive()
{
    m_count->setText(Str(32825, "Groups of duplicates: %1")
                         .arg(FormatNumberForLocale(static_cast<int64_t>(m_finder.GetGroups().size()))));
    const auto unreadable = m_finder.GetUnreadable().size();
    m_unreadable->setText(Str(282049, "Not compared: %1…").arg(FormatNumberForLocale(unreadable)));
    m_unreadable->setVisible(unreadable > 0);
    m_marking->setVisible(m_finder.options.twoLists);
    m_markByHand->setChecked(true);
    SortGroups(); // back at the group of last time, if it is still there
    m_groups->setFocus();
}

// The next page and the next search change the groups: until this page is shown again, it has none.
bool CDFWizardFoundPage1::OnWizardNext()
{
    m_preview->SetImage(nullptr);
    m_isFilling = true;
    m_files->clear();
    m_isFilling = false;
    m_model->Clear();
    return true;
}

bool CDFWizardFoundPage1::OnWizardBack()
{
    return OnWizardNext();
}

void CDFWizardFoundPage1::SortGroups()
{
    const CDupeList shown = m_shown;
    m_model->Sort(static_cast<Order>(m_order->currentIndex()));
    const QModelIndex row = m_model->index(m_model->FindRow(shown), 0);
    m_groups->setCurrentIndex(row);
    m_groups->scrollTo(row);
    FillMemberList();
}

void CDFWizardFoundPage1::MarkList(int list)
{
    for (const CDupeList& group : m_finder.GetGroups())
        for (const int file : group) {
            CDFinderEntry& entry = m_finder.GetEntries()[static_cast<size_t>(file)];
            entry.isMarked = entry.list == list;
        }
    FillMemberList();
}

// --- The files of one

CDFinderEntry& CDFWizardFoundPage1::EntryOf(int row) const
{
    return m_finder.GetEntries()[static_cast<size_t>(m_shown[static_cast<size_t>(row)])];
}

void CDFWizardFoundPage1::FillMemberList()
{
    const QModelIndex group = m_groups->currentIndex();
    m_shown = group.isValid() ? m_model->GroupAt(group.row()) : CDupeList();
    m_isFilling = true;
    const int current = m_files->currentIndex().row();
    m_files->clear();
    for (int row = 0; row < static_cast<int>(m_shown.size()); ++row) {
        new QTreeWidgetItem(m_files);
        FillMemberRow(row);
    }
    m_isFilling = false;
    for (const int column : {Name, Size})
        m_files->resizeColumnToContents(column);
    // Copies differ in their folder: a long name leaves room for it.
    const int most = std::max(Look::ForText(200), m_files->viewport()->width() / 3);
    m_files->setColumnWidth(Name, std::min(m_files->columnWidth(Name), most));
    m_files->setCurrentItem(
        m_files->topLevelItem(std::clamp(current, 0, std::max(m_files->topLevelItemCount() - 1, 0))));
}

void CDFWizardFoundPage1::FillMemberRow(int row)
{
    const bool wasFilling = std::exchange(m_isFilling, true);
    const CDFinderEntry& entry = EntryOf(row);
    const bool isRenamed = !entry.newName.isEmpty() && !entry.isMarked;
    QTreeWidgetItem* const item = m_files->topLevelItem(row);
    item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable
        | (entry.isMarked ? Qt::NoItemFlags : Qt::ItemIsEditable));
    item->setText(Name, isRenamed ? entry.newName : GetFileNamePart(entry.path));
    item->setCheckState(Name, entry.isMarked ? Qt::Checked : Qt::Unchecked);
    item->setText(Size, FormatByteSize(entry.size));
    item->setText(Folder, GetParentPath(entry.path));
    for (const int column : {Name, Folder})
        item->setToolTip(column, ToDisplayName(entry.path));
    item->setText(Outcome,
        entry.isMarked  ? Str(32824, "Will be deleted")
            : isRenamed ? Str(282050, "Was “%1”").arg(GetFileNamePart(entry.path))
                        : QString());
    m_files->MarkRow(row, isRenamed);
    m_isFilling = wasFilling;
}

void CDFWizardFoundPage1::UpdatePreview()
{
    const int row = m_files->currentIndex().row();
    if (m_isFilling || !isVisible())
        return;
    m_preview->SetImage(row >= 0 ? OpenImageShared(EntryOf(row).path) : nullptr);
}

void CDFWizardFoundPage1::OnChanged(QTreeWidgetItem* item)
{
    if (m_isFilling)
        return;
    const int row = m_files->indexOfTopLevelItem(item);
    const bool isMarked = item->checkState(Name) == Qt::Checked;
    if (isMarked == EntryOf(row).isMarked)
        return;
    EntryOf(row).isMarked = isMarked;
    m_markByHand->setChecked(true);
    FillMemberRow(row);
}

bool CDFWizardFoundPage1::TakeName(int row, const QString& name)
{
    CDFinderEntry& entry = EntryOf(row);
    const QString oldName = GetFileNamePart(entry.path);
    if (!ValidateFileName(this, name, oldName) || !ConfirmNewExtension(this, name, oldName))
        return false;
    entry.newName = name == oldName ? QString() : name;
    m_markByHand->setChecked(true);
    // The list still writes the name into the row.
    QMetaObject::invokeMethod(
        this,
        [this, row, shown = m_shown] {
            if (shown == m_shown && row < m_files->topLevelItemCount()) // the next page has emptied it
                FillMemberRow(row);
        },
        Qt::QueuedConnection);
    return true;
}

// --- What can be done with them

void CDFWizardFoundPage1::Open()
{
    QStringList paths;
    for (const int row : m_files->GetSelectedRows())
        paths << EntryOf(row).path;
    m_threads.Start(QStringLiteral("Open duplicates"), [this, port = m_port, paths](auto&) {
        for (const QString& path : paths)
            if (!ShellOpenFile(path))
                port.Post([this, path] {
                    MirellMessageBox(this,
                        Str(32836, "“%1” can't be opened: %2")
                            .arg(ToDisplayName(path), Str(282051, "there is no program for it, or the file is gone.")));
                });
    });
}

void CDFWizardFoundPage1::OpenFolder()
{
    QStringList paths;
    for (const int row : m_files->GetSelectedRows())
        paths << EntryOf(row).path;
    if (!paths.isEmpty())
        m_threads.Start(QStringLiteral("Show duplicates"), [this, port = m_port, paths](auto&) {
            if (!ShowInFileManager(paths))
                port.Post([this] { MirellMessageBox(this, Str(282052, "The file manager couldn't be opened.")); });
        });
}

void CDFWizardFoundPage1::Rename()
{
    const QList<int> rows = m_files->GetSelectedRows();
    if (rows.isEmpty())
        return;
    m_files->topLevelItem(rows[0])->setCheckState(Name, Qt::Unchecked);
    m_files->BeginRename(rows[0]);
}

void CDFWizardFoundPage1::ToggleMark()
{
    const QList<int> rows = m_files->GetSelectedRows();
    if (rows.isEmpty())
        return;
    const auto state = EntryOf(rows[0]).isMarked ? Qt::Unchecked : Qt::Checked;
    for (const int row : rows)
        m_files->topLevelItem(row)->setCheckState(Name, state);
}

void CDFWizardFoundPage1::MarkOthers()
{
    const QList<int> rows = m_files->GetSelectedRows();
    for (int row = 0; row < m_files->topLevelItemCount() && !rows.isEmpty(); ++row)
        m_files->topLevelItem(row)->setCheckState(Name, rows.contains(row) ? Qt::Unchecked : Qt::Checked);
}
