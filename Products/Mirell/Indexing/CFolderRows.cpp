#include "Products/Mirell/Indexing/CFolderRows.h"

#include "Common/Platform/FileName.h"
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Indexing/CCrawlerAddFolderDialog.h"

#include <QHBoxLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPushButton>
#include <QSignalBlocker>
#include <QTreeWidget>
#include <QVBoxLayout>

using orv::Str;

namespace {

enum Column { Name, Location, Subfolders };

} // namespace

CFolderRows::CFolderRows(std::function<Folders()> choose)
    : m_list(new QTreeWidget)
    , m_remove(PushButton(Str(297005, "Remove")))
{
    constexpr int height = 200, nameWidth = 150, boxWidth = 90;
    m_list->setAccessibleName(Str(297004, "Indexed folders"));
    m_list->setProperty(StyleMark::Framed, true);
    m_list->setRootIsDecorated(false);
    m_list->setUniformRowHeights(true);
    m_list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    m_list->setMinimumHeight(height);
    m_list->setHeaderLabels({Str(980, "Folder"), Str(981, "Location"), Str(982, "Subfolders")});
    m_list->header()->setStretchLastSection(false);
    m_list->header()->setSectionResizeMode(Location, QHeaderView::Stretch);
    m_list->header()->resizeSection(Name, nameWidth);
    m_list->header()->resizeSection(Subfolders, Look::ForText(boxWidth));
    m_list->installEventFilter(this);

    QPushButton* const add = PushButton(Str(297006, "Add folders…"));
    auto* const buttons = new QHBoxLayout;
    buttons->addWidget(add);
    buttons->addWidget(m_remove);
    buttons->addStretch();
    auto* const all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->addWidget(m_list, 1);
    all->addLayout(buttons);

    connect(add, &QPushButton::clicked, this, [this, choose = std::move(choose)] {
        if (const Folders added = choose(); !added.empty()) {
            Show(AddFolders(m_folders, added));
            Q_EMIT Changed();
        }
    });
    connect(m_remove, &QPushButton::clicked, this, &CFolderRows::RemoveSelected);
    connect(m_list, &QTreeWidget::itemSelectionChanged, this,
        [this] { m_remove->setEnabled(!m_list->selectedItems().isEmpty()); });
    connect(m_list, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item) {
        m_folders[static_cast<size_t>(m_list->indexOfTopLevelItem(item))].subFolders
            = item->checkState(Subfolders) == Qt::Checked;
        Q_EMIT Changed();
    });
}

void CFolderRows::Show(const Folders& folders)
{
    if (folders == m_folders && m_list->topLevelItemCount() == static_cast<int>(folders.size()))
        return; // what is selected stays so
    const QSignalBlocker quiet(m_list);
    m_folders = folders;
    m_list->clear();
    for (const orv::ScannerFolder& folder : folders) {
        const QString path = folder.folder.Path(), name = orv::GetFileNamePart(path);
        auto* const row = new QTreeWidgetItem(
            m_list, {orv::ToDisplayName(name.isEmpty() ? path : name), orv::ToDisplayName(orv::GetParentPath(path))});
        row->setIcon(Name, FolderIcon());
        row->setToolTip(Location, orv::ToDisplayName(path));
        row->setCheckState(Subfolders, folder.subFolders ? Qt::Checked : Qt::Unchecked);
    }
    m_remove->setEnabled(false);
}

void CFolderRows::RemoveSelected()
{
    Folders left;
    for (int row = 0; row < m_list->topLevelItemCount(); ++row)
        if (!m_list->topLevelItem(row)->isSelected())
            left.push_back(m_folders[static_cast<size_t>(row)]);
    Show(left);
    Q_EMIT Changed();
}

void CFolderRows::ToggleSubfolders()
{
    for (QTreeWidgetItem* const row : m_list->selectedItems())
        row->setCheckState(Subfolders, row->checkState(Subfolders) == Qt::Checked ? Qt::Unchecked : Qt::Checked);
}

bool CFolderRows::eventFilter(QObject* object, QEvent* event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (key == Qt::Key_Space)
        ToggleSubfolders();
    else if (key == Qt::Key_Delete && m_remove->isEnabled())
        RemoveSelected();
    else
        return QWidget::eventFilter(object, event);
    return true;
}
