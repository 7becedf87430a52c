#include "Common/ThemeLib/Controls/CMirellCheckboxTreeCtrl.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"

#include <QMouseEvent>
#include <QScopedValueRollback>

namespace {

struct NodeItem : QTreeWidgetItem {
    ICheckboxTreeNode* node = nullptr;
    Qt::CheckState told = Qt::Unchecked; // a new name or icon is a change too, but no news
};

bool HasBox(const QTreeWidgetItem* item)
{
    return item->data(0, Qt::CheckStateRole).isValid();
}

// With what is below it, which its own box doesn't tell when it stands for itself.
Qt::CheckState GetWholeState(const QTreeWidgetItem* item)
{
    const Qt::CheckState state = item->checkState(0);
    if (const ICheckboxTreeNode* const node = CMirellCheckboxTreeCtrl::NodeOf(item); node && node->StandsForItself())
        for (int i = 0; i < item->childCount(); ++i)
            if (HasBox(item->child(i)) && GetWholeState(item->child(i)) != state)
                return Qt::PartiallyChecked;
    return state;
}

} // namespace

CMirellCheckboxTreeCtrl::CMirellCheckboxTreeCtrl(const QString& name, QWidget* parent)
    : QTreeWidget(parent)
{
    setAccessibleName(name);
    setProperty(StyleMark::Framed, true);
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setExpandsOnDoubleClick(false);
    connect(this, &QTreeWidget::itemChanged, this, &CMirellCheckboxTreeCtrl::OnItemChanged);
}

ICheckboxTreeNode* CMirellCheckboxTreeCtrl::NodeOf(const QTreeWidgetItem* item)
{
    const auto* own = dynamic_cast<const NodeItem*>(item);
    return own ? own->node : nullptr;
}

QTreeWidgetItem* CMirellCheckboxTreeCtrl::AddNode(const ICheckboxTreeNode* parent, ICheckboxTreeNode* node, Order order)
{
    if (QTreeWidgetItem* known = ItemOf(node))
        return known;
    auto* item = new NodeItem;
    item->node = node;
    item->setText(0, node->GetNodeName());
    item->told = node->GetCheck() ? Qt::Checked : Qt::Unchecked;
    if (!node->HasFixedState())
        item->setCheckState(0, item->told);

    QTreeWidgetItem* above = m_items.value(parent, invisibleRootItem());
    int place = above->childCount();
    while (
        order == Order::ByName && place > 0 && item->text(0).localeAwareCompare(above->child(place - 1)->text(0)) < 0)
        --place;
    above->insertChild(place, item);
    m_items.insert(node, item);
    // Thousands may come, and what is like its parent is no news for those above.
    if (QTreeWidgetItem* const its = item->parent(); its && its->checkState(0) != item->told)
        PassUp(its);
    return item;
}

void CMirellCheckboxTreeCtrl::Forget(const QTreeWidgetItem* item)
{
    m_items.remove(NodeOf(item));
    for (int i = 0; i < item->childCount(); ++i)
        Forget(item->child(i));
}

void CMirellCheckboxTreeCtrl::RemoveNode(const ICheckboxTreeNode* node)
{
    QTreeWidgetItem* item = ItemOf(node);
    if (!item)
        return;
    QTreeWidgetItem* parent = item->parent();
    Forget(item);
    delete item;
    PassUp(parent);
}

void CMirellCheckboxTreeCtrl::RemoveAll()
{
    m_items.clear();
    clear();
}

void CMirellCheckboxTreeCtrl::SetCheck(const ICheckboxTreeNode* node, bool isChecked)
{
    QTreeWidgetItem* item = node ? ItemOf(node) : invisibleRootItem();
    if (!item)
        return;
    PassDown(item, isChecked ? Qt::Checked : Qt::Unchecked);
    PassUp(item->parent());
    Q_EMIT ChecksChanged();
}

bool CMirellCheckboxTreeCtrl::HasCheckedItem(const QTreeWidgetItem* below) const
{
    const QTreeWidgetItem* item = below ? below : invisibleRootItem();
    for (int i = 0; i < item->childCount(); ++i)
        if (HasCheckedItem(item->child(i)))
            return true;
    return item->checkState(0) == Qt::Checked;
}

// Passing ticks on

void CMirellCheckboxTreeCtrl::OnItemChanged(QTreeWidgetItem* item)
{
    const auto* own = dynamic_cast<NodeItem*>(item);
    if (!m_isPassing && own && HasBox(item) && item->checkState(0) != own->told)
        SetCheck(own->node, item->checkState(0) != Qt::Unchecked);
}

void CMirellCheckboxTreeCtrl::Set(QTreeWidgetItem* item, Qt::CheckState state)
{
    auto* own = dynamic_cast<NodeItem*>(item);
    if (!own || !HasBox(item) || own->told == state)
        return;
    const QScopedValueRollback passing(m_isPassing, true);
    own->told = state;
    item->setCheckState(0, state);
    own->node->SetCheck(state != Qt::Unchecked);
}

void CMirellCheckboxTreeCtrl::PassDown(QTreeWidgetItem* item, Qt::CheckState state)
{
    Set(item, state);
    for (int i = 0; i < item->childCount(); ++i)
        PassDown(item->child(i), state);
}

void CMirellCheckboxTreeCtrl::PassUp(QTreeWidgetItem* parent)
{
    for (; parent; parent = parent->parent()) {
        if (const ICheckboxTreeNode* const node = NodeOf(parent); node && node->StandsForItself())
            continue;
        std::optional<Qt::CheckState> state;
        for (int i = 0; i < parent->childCount() && state != Qt::PartiallyChecked; ++i)
            if (const QTreeWidgetItem* child = parent->child(i); HasBox(child)) {
                const Qt::CheckState its = GetWholeState(child);
                state = !state || state == its ? its : Qt::PartiallyChecked;
            }
        if (state)
            Set(parent, *state);
    }
}

// Mouse and keyboard

void CMirellCheckboxTreeCtrl::mouseReleaseEvent(QMouseEvent* event)
{
    const QPoint place = event->position().toPoint();
    const QPersistentModelIndex index = indexAt(place);
    const QVariant before = index.data(Qt::CheckStateRole);
    QTreeWidget::mouseReleaseEvent(event); // knows clicks on the box
    if (event->button() == Qt::LeftButton && before.isValid() && index == currentIndex()
        && visualRect(index).contains(place) && index.data(Qt::CheckStateRole) == before)
        SetCheck(NodeOf(itemFromIndex(index)), before.toInt() != Qt::Checked);
}

void CMirellCheckboxTreeCtrl::keyPressEvent(QKeyEvent* event)
{
    QTreeWidgetItem* item = currentItem();
    if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && item && item->childCount())
        item->setExpanded(!item->isExpanded());
    else
        QTreeWidget::keyPressEvent(event);
}
