#include "Products/Mirell/Duplicates/Wizard/CEasyListCtrl.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr int PathRole = Qt::UserRole, IsFolderRole = Qt::UserRole + 1;

FinderSelectionItem ItemOf(const QListWidgetItem& row)
{
    return {row.data(PathRole).toString(), row.data(IsFolderRole).toBool()};
}

FinderItems AskForFiles(QWidget* owner, const QString& title)
{
    FinderItems files;
    for (const QString& file : BrowseForFiles(owner, {.title = title, .folder = GetKnownFolder(KnownFolder::Pictures)}))
        files.push_back({file});
    return files;
}

FinderItems AskForFolder(QWidget* owner, const QString& title)
{
    static QString s_last; // where the next search begins
    const QString folder
        = BrowseForFolderDialog(owner, s_last.isEmpty() ? GetKnownFolder(KnownFolder::Pictures) : s_last, title);
    if (folder.isEmpty())
        return {};
    s_last = folder;
    return {{folder, true}};
}

} // namespace

CEasyListCtrl::CEasyListCtrl(const QString& name)
    : m_name(Heading({}))
    , m_list(new QListWidget)
    , m_isRecursive(new QCheckBox(Str(282006, "Include subfolders")))
    , m_change(PushButton(Str(282004, "Change…")))
    , m_remove(PushButton(Str(282005, "Remove")))
{
    m_list->setProperty(StyleMark::Framed, true);
    m_list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    SetName(name);
    auto* const addFiles = PushButton(Str(282002, "Add files…"));
    auto* const addFolder = PushButton(Str(282003, "Add a folder…"));
    auto* const buttons = new QVBoxLayout;
    for (QPushButton* const button : {addFolder, addFiles, m_change, m_remove}) {
        button->setAutoDefault(true); // Enter on it must not mean Next
        buttons->addWidget(button);
    }
    buttons->addStretch();
    auto* const row = new QHBoxLayout;
    row->addWidget(m_list, 1);
    row->addLayout(buttons);
    auto* const all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(Look::RowGap);
    all->addWidget(m_name);
    all->addLayout(row, 1);
    all->addWidget(m_isRecursive, 0, Qt::AlignLeft);

    connect(addFiles, &QPushButton::clicked, this, &CEasyListCtrl::AddFiles);
    connect(addFolder, &QPushButton::clicked, this, &CEasyListCtrl::AddFolder);
    connect(m_change, &QPushButton::clicked, this, &CEasyListCtrl::Change);
    connect(m_list, &QListWidget::itemDoubleClicked, this, &CEasyListCtrl::Change);
    connect(m_remove, &QPushButton::clicked, this, [this] {
        qDeleteAll(m_list->selectedItems());
        UpdateButtons();
    });
    connect(m_list, &QListWidget::itemSelectionChanged, this, &CEasyListCtrl::UpdateButtons);
    UpdateButtons();
}

void CEasyListCtrl::SetName(const QString& name)
{
    m_name->setText(name);
    m_list->setAccessibleName(name);
}

void CEasyListCtrl::SetItems(const FinderItems& items)
{
    m_list->clear();
    Append(items);
}

FinderItems CEasyListCtrl::GetItems() const
{
    FinderItems items;
    for (int row = 0; row < m_list->count(); ++row)
        items.push_back(ItemOf(*m_list->item(row)));
    return items;
}

bool CEasyListCtrl::Remove(const FinderItems& items)
{
    const int before = m_list->count();
    for (int row = before - 1; row >= 0; --row)
        if (items.contains(ItemOf(*m_list->item(row))))
            delete m_list->takeItem(row);
    return m_list->count() != before;
}

void CEasyListCtrl::SetRecursive(bool isRecursive)
{
    m_isRecursive->setChecked(isRecursive);
}

bool CEasyListCtrl::IsRecursive() const
{
    return m_isRecursive->isChecked();
}

void CEasyListCtrl::Append(const FinderItems& items)
{
    const FinderItems before = GetItems();
    for (const FinderSelectionItem& item : items) {
        if (before.contains(item))
            continue;
        auto* const row = new QListWidgetItem(
            TintedIcon(item.isFolder ? u"folder"_s : u"file-earmark"_s, Look::Dim()), ToDisplayName(item.path), m_list);
        row->setToolTip(row->text());
        row->setData(PathRole, item.path);
        row->setData(IsFolderRole, item.isFolder);
    }
    UpdateButtons();
}

void CEasyListCtrl::AddFiles()
{
    Append(AskForFiles(this, Str(32730, "Add files")));
    Q_EMIT Added();
}

void CEasyListCtrl::AddFolder()
{
    Append(AskForFolder(this, Str(32732, "Add a folder")));
    Q_EMIT Added();
}

void CEasyListCtrl::Change()
{
    const auto chosen = m_list->selectedItems();
    if (chosen.isEmpty())
        return;
    const FinderItems others = ItemOf(*chosen[0]).isFolder ? AskForFolder(this, Str(32731, "Choose another folder"))
                                                           : AskForFiles(this, Str(32729, "Choose other files"));
    if (others.isEmpty())
        return;
    qDeleteAll(chosen);
    Append(others);
    Q_EMIT Added();
}

void CEasyListCtrl::UpdateButtons()
{
    const auto chosen = m_list->selectedItems();
    const auto isFolder = [](const QListWidgetItem* row) { return ItemOf(*row).isFolder; };
    m_remove->setEnabled(!chosen.isEmpty());
    m_change->setEnabled(
        !chosen.isEmpty() && (std::ranges::all_of(chosen, isFolder) || std::ranges::none_of(chosen, isFolder)));
}
