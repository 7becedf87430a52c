#include "Products/Mirell/Properties/CPropsAssignTree.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Theme.h"
#include "Products/Mirell/CatalogItems/CatalogBranch.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/Trees/CBaseCategoryTree.h"

#include <QContextMenuEvent>
#include <QDropEvent>
#include <QHeaderView>
#include <QMimeData>
#include <QScrollArea>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

constexpr int IDRole = Qt::UserRole;

int64_t IDOf(const QTreeWidgetItem* row)
{
    return row ? row->data(0, IDRole).toLongLong() : 0;
}

// The page scrolls, not the tree.
void ScrollTo(QTreeWidget& tree, const QTreeWidgetItem& row)
{
    QWidget* above = tree.parentWidget();
    while (above && !qobject_cast<QScrollArea*>(above))
        above = above->parentWidget();
    auto* const page = static_cast<QScrollArea*>(above);
    const QPoint place = tree.visualItemRect(&row).center();
    if (page && page->widget())
        page->ensureVisible(0, tree.viewport()->mapTo(page->widget(), place).y());
}

} // namespace

CatalogKind GetAssignedKind(METADATA_TAG tag)
{
    return tag == MDSF_DB_KEYWORDS  ? CatalogKind::Keyword
        : tag == MDSF_DB_CATEGORIES ? CatalogKind::Category
                                    : CatalogKind::Collection;
}

std::vector<AssignableNode> LoadAssignableNodes(METADATA_TAG tag, CDataManager& dataManager)
{
    const CatalogKind kind = GetAssignedKind(tag);
    std::vector<AssignableNode> nodes;
    const std::function<void(const CatalogBranches&, int64_t)> add = [&](const CatalogBranches& branches,
                                                                         int64_t parentID) {
        for (const auto& [item, below] : branches) {
            if (item.IsSmart()) // those fill themselves
                continue;
            nodes.push_back({item, parentID,
                kind == CatalogKind::Keyword ? dataManager.GetKeywordHelper()->GetDisplayPath(item.id) : QString()});
            add(below, item.id);
        }
    };
    add(ReadBranches(dataManager, kind), 0);
    return nodes;
}

CPropsAssignTree::CPropsAssignTree(QWidget* parent)
    : QTreeWidget(parent)
{
    setHeaderHidden(true);
    setFrameShape(QFrame::NoFrame);
    setUniformRowHeights(true);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    for (const auto toggled : {&QTreeWidget::itemExpanded, &QTreeWidget::itemCollapsed})
        connect(this, toggled, this, [this](QTreeWidgetItem* row) {
            MarkClosed(*row);
            updateGeometry();
        });
    connect(this, &QTreeWidget::itemChanged, this, [this](const QTreeWidgetItem* row) {
        const Qt::CheckState state = row->checkState(0);
        if (const int64_t id = IDOf(row); std::exchange(m_states[id], state) != state)
            Q_EMIT Assigned(id, state == Qt::Checked);
    });
}

void CPropsAssignTree::SetNodes(const std::vector<AssignableNode>& nodes)
{
    const QSignalBlocker blocker(this);
    std::set<int64_t> open;
    for (const auto& [id, each] : m_rows)
        if (each.row->isExpanded())
            open.insert(id);
    const int64_t current = GetCurrentID();
    clear();
    m_rows.clear();
    QList<QTreeWidgetItem*> tops; // the tree gets them in one step: there may be thousands
    for (const auto& [item, parentID, path] : nodes) {
        auto* const row = new QTreeWidgetItem({item.name});
        if (const auto parent = m_rows.find(parentID); parent != m_rows.end())
            parent->second.row->addChild(row);
        else
            tops.append(row);
        row->setData(0, IDRole, QVariant::fromValue(item.id));
        row->setIcon(0, item.IsTarget() ? TintedIcon(u"bullseye"_s, Look::Link()) : CBaseCategoryTree::IconOf(item));
        row->setToolTip(0, CBaseCategoryTree::TipOf(item));
        if (item.TakesPictures())
            row->setCheckState(0, Qt::Unchecked);
        else
            row->setFlags(row->flags() & ~Qt::ItemIsUserCheckable);
        m_rows[item.id] = {row, item};
    }
    addTopLevelItems(tops);
    for (const int64_t id : open)
        if (const auto found = m_rows.find(id); found != m_rows.end())
            found->second.row->setExpanded(true);
    if (const auto found = m_rows.find(current); found != m_rows.end())
        setCurrentItem(found->second.row);
    ShowStates();
    updateGeometry();
    Reveal(m_toReveal);
}

void CPropsAssignTree::ShowAssigned(const std::vector<MergedValue::Item>& items)
{
    const QSignalBlocker blocker(this);
    m_states.clear();
    for (const MergedValue::Item& item : items)
        m_states[item.id] = item.isPartial ? Qt::PartiallyChecked : Qt::Checked;
    ShowStates();
    updateGeometry();
}

void CPropsAssignTree::ShowStates()
{
    for (const auto& [id, each] : m_rows) {
        const auto found = m_states.find(id);
        const Qt::CheckState state = found == m_states.end() ? Qt::Unchecked : found->second;
        if (each.row->flags() & Qt::ItemIsUserCheckable)
            each.row->setCheckState(0, state);
        if (state != Qt::Unchecked)
            for (QTreeWidgetItem* parent = each.row->parent(); parent; parent = parent->parent())
                parent->setExpanded(true);
    }
    for (const auto& [id, each] : m_rows)
        MarkClosed(*each.row);
}

void CPropsAssignTree::MarkClosed(QTreeWidgetItem& item)
{
    const QSignalBlocker blocker(this);
    const bool isBold = item.childCount() > 0 && !item.isExpanded() && HasAssignedBelow(item);
    if (QFont font = item.font(0); font.bold() != isBold) {
        font.setBold(isBold);
        item.setFont(0, font);
    }
}

bool CPropsAssignTree::HasAssignedBelow(const QTreeWidgetItem& item) const
{
    for (int i = 0; i < item.childCount(); ++i)
        if (item.child(i)->checkState(0) != Qt::Unchecked || HasAssignedBelow(*item.child(i)))
            return true;
    return false;
}

void CPropsAssignTree::Reveal(int64_t id)
{
    m_toReveal = id;
    const auto found = m_rows.find(id);
    if (found == m_rows.end())
        return;
    m_toReveal = 0;
    for (QTreeWidgetItem* parent = found->second.row->parent(); parent; parent = parent->parent())
        parent->setExpanded(true);
    setCurrentItem(found->second.row);
    updateGeometry();
    QTimer::singleShot(0, this, [this] { // when the page knows the new height
        if (const QTreeWidgetItem* const row = currentItem())
            ScrollTo(*this, *row);
    });
}

int64_t CPropsAssignTree::GetCurrentID() const
{
    return IDOf(currentItem());
}

const CatalogTreeItem* CPropsAssignTree::FindItem(int64_t id) const
{
    const auto found = m_rows.find(id);
    return found == m_rows.end() ? nullptr : &found->second.item;
}

void CPropsAssignTree::contextMenuEvent(QContextMenuEvent* event)
{
    const bool isKey = event->reason() == QContextMenuEvent::Keyboard;
    const QTreeWidgetItem* const row = isKey ? currentItem() : itemAt(event->pos());
    const QPoint place = isKey && row ? viewport()->mapToGlobal(visualItemRect(row).center()) : event->globalPos();
    Q_EMIT MenuRequested(IDOf(row), place);
}

// View has the same keys for its picture: "Delete" would move that to the trash.
bool CPropsAssignTree::event(QEvent* event)
{
    if (m_isChangeable && event->type() == QEvent::ShortcutOverride) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        if (key == Qt::Key_Insert || key == Qt::Key_F2 || key == Qt::Key_Delete) {
            event->accept();
            return true;
        }
    }
    return QTreeWidget::event(event);
}

void CPropsAssignTree::keyPressEvent(QKeyEvent* event)
{
    const int64_t id = GetCurrentID();
    if (m_isChangeable && event->key() == Qt::Key_Insert)
        Q_EMIT NewRequested(id);
    else if (m_isChangeable && event->key() == Qt::Key_F2 && id != 0)
        Q_EMIT RenameRequested(id);
    else if (m_isChangeable && event->key() == Qt::Key_Delete && id != 0)
        Q_EMIT DeleteRequested(id);
    else
        QTreeWidget::keyPressEvent(event);
}

// Dragging and dropping

void CPropsAssignTree::MakeChangeable()
{
    m_isChangeable = true;
    setDragDropMode(DragDrop);
    setDropIndicatorShown(false);
}

QStringList CPropsAssignTree::mimeTypes() const
{
    return {u"text/uri-list"_s};
}

QMimeData* CPropsAssignTree::mimeData(const QList<QTreeWidgetItem*>& items) const
{
    const CatalogTreeItem* const item = items.isEmpty() ? nullptr : FindItem(IDOf(items[0]));
    return item && item->CanBeDragged() ? MakeCatalogMimeData(*item) : nullptr;
}

bool CPropsAssignTree::Takes(const QDropEvent& event) const
{
    const CatalogTreeItem* const target = FindItem(IDOf(itemAt(event.position().toPoint())));
    if (event.mimeData()->hasUrls())
        return target && target->TakesPictures();
    const auto item = GetCatalogItem(*event.mimeData());
    return item && FindItem(item->id) && FindItem(item->id)->IsSame(*item) && (!target || !target->IsSame(*item));
}

void CPropsAssignTree::dragMoveEvent(QDragMoveEvent* event)
{
    if (!Takes(*event))
        return event->ignore();
    event->setDropAction(Qt::CopyAction); // after a move, the view would delete the row
    event->accept();
    const QSignalBlocker blocker(this);
    setCurrentItem(itemAt(event->position().toPoint())); // shows where it would go
}

// Pictures are given the item, never moved. An item goes below the other, or to the top.
void CPropsAssignTree::dropEvent(QDropEvent* event)
{
    if (!Takes(*event))
        return event->ignore();
    const int64_t id = IDOf(itemAt(event->position().toPoint()));
    event->setDropAction(Qt::CopyAction);
    event->accept();
    if (event->mimeData()->hasUrls())
        Q_EMIT FilesDropped(id, GetFilePaths(*event->mimeData()));
    else
        Q_EMIT ItemDropped(id, *GetCatalogItem(*event->mimeData()));
}

QSize CPropsAssignTree::sizeHint() const
{
    int rows = 0;
    for (const QTreeWidgetItem* row = topLevelItem(0); row; row = itemBelow(row))
        ++rows;
    return {100, std::max(rows, 1) * std::max(sizeHintForRow(0), Look::RowHeight)};
}
