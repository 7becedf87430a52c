#include "Products/Mirell/Properties/CPropsAssignTree.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/ThemeLib/Look.h"

#include <QHeaderView>
#include <QTreeWidgetItemIterator>

namespace {

constexpr int IDRole = Qt::UserRole;

} // namespace

std::vector<AssignableNode> LoadAssignableNodes(METADATA_TAG tag, CDataManager& dataManager)
{
    std::vector<AssignableNode> nodes;
    if (!dataManager.GetDatabase())
        return nodes;
    if (tag == MDSF_DB_KEYWORDS) {
        for (const CDBKeywordTree& tree : dataManager.GetKeywordHelper()->GetKeywordTrees())
            for (const CDBKeywordRec& keyword : tree)
                nodes.push_back({keyword.KW_ID, keyword.PRNT_ID, keyword.NAME,
                    dataManager.GetKeywordHelper()->GetDisplayPath(keyword.KW_ID)});
    } else if (tag == MDSF_DB_CATEGORIES) {
        for (const CategoryTree& tree : dataManager.GetCategoryHelper()->GetCategoryTrees())
            for (const CDBCategoryRec& category : tree.categories)
                nodes.push_back({category.CAT_ID, category.PRNT_ID, category.NAME});
    } else {
        for (const CDBCollectionTree& tree : dataManager.GetCollectionHelper()->GetCollectionTrees())
            for (const CDBCollectionRec& collection : tree)
                if (!(collection.ATTRIBS & CollectionAttribute::Smart)) // those fill themselves
                    nodes.push_back({collection.COL_ID, collection.PRNT_ID, collection.NAME, {},
                        !(collection.ATTRIBS & CollectionAttribute::Set)});
    }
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
    for (const AssignableNode& node : nodes) {
        const auto parent = m_items.find(node.parentID);
        auto* item = new QTreeWidgetItem(parent == m_items.end() ? invisibleRootItem() : parent->second, {node.name});
        item->setData(0, IDRole, QVariant::fromValue(node.id));
        if (!node.takesPictures)
            item->setFlags(item->flags() & ~Qt::ItemIsUserCheckable);
        m_items[node.id] = item;
    }
    sortItems(0, Qt::AscendingOrder);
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

QSize CPropsAssignTree::sizeHint() const
{
    int rows = 0;
    for (const QTreeWidgetItem* item = topLevelItem(0); item; item = itemBelow(item))
        ++rows;
    return {100, rows * std::max(sizeHintForRow(0), Look::RowHeight)};
}
