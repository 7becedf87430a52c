#include "Products/Mirell/Properties/CPropsAssignTree.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/CatalogItems/CatalogBranch.h"

#include <QContextMenuEvent>
#include <QHeaderView>
#include <QTreeWidgetItemIterator>

namespace {

constexpr int IDRole = Qt::UserRole;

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
            nodes.push_back({item.id, parentID, item.name,
                kind == CatalogKind::Keyword ? dataManager.GetKeywordHelper()->GetDisplayPath(item.id) : QString(),
                item.TakesPictures()});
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
    connect(this, &QTreeWidget::itemExpanded, this, [this] { updateGeometry(); });
    connect(this, &QTreeWidget::itemCollapsed, this, [this] { updateGeometry(); });
    connect(this, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item) {
        const bool assigned = item->checkState(0) == Qt::Checked;
        const int64_t id = item->data(0, IDRole).toLongLong();
        m_states[id] = item->checkState(0);
        Q_EMIT Assigned(id, assigned);
    });
}

void CPropsAssignTree::SetNodes(const std::vector<AssignableNode>& nodes)
{
    const QSignalBlocker blocker(this);
    std::set<int64_t> open;
    for (const auto& [id, item] : m_items)
        if (item->isExpanded())
            open.insert(id);
    clear();
    m_items.clear();
    QList<QTreeWidgetItem*> tops; // the tree gets them in one step: there may be thousands
    for (const AssignableNode& node : nodes) {
        auto* item = new QTreeWidgetItem({node.name});
        if (const auto parent = m_items.find(node.parentID); parent != m_items.end())
            parent->second->addChild(item);
        else
            tops.append(item);
        item->setData(0, IDRole, QVariant::fromValue(node.id));
        if (node.takesPictures)
            item->setCheckState(0, Qt::Unchecked);
        else
            item->setFlags(item->flags() & ~Qt::ItemIsUserCheckable);
        m_items[node.id] = item;
    }
    addTopLevelItems(tops);
    for (const int64_t id : open)
        if (const auto item = m_items.find(id); item != m_items.end())
            item->second->setExpanded(true);
    ShowStates();
    updateGeometry();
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
    for (const auto& [id, item] : m_items) {
        const auto state = m_states.find(id);
        if (item->flags() & Qt::ItemIsUserCheckable)
            item->setCheckState(0, state == m_states.end() ? Qt::Unchecked : state->second);
        if (state != m_states.end())
            for (QTreeWidgetItem* parent = item->parent(); parent; parent = parent->parent())
                parent->setExpanded(true);
    }
}

void CPropsAssignTree::contextMenuEvent(QContextMenuEvent* event)
{
    const bool isKey = event->reason() == QContextMenuEvent::Keyboard;
    const QTreeWidgetItem* const item = isKey ? currentItem() : itemAt(event->pos());
    const QPoint place = isKey && item ? viewport()->mapToGlobal(visualItemRect(item).center()) : event->globalPos();
    Q_EMIT MenuRequested(item ? item->data(0, IDRole).toLongLong() : 0, place);
}

QSize CPropsAssignTree::sizeHint() const
{
    int rows = 0;
    for (const QTreeWidgetItem* item = topLevelItem(0); item; item = itemBelow(item))
        ++rows;
    return {100, rows * std::max(sizeHintForRow(0), Look::RowHeight)};
}
