#include "Products/Mirell/Trees/CBaseCategoryTree.h"

#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/Trees/CBaseTreeCtrl.h"

using namespace Qt::StringLiterals;

CBaseCategoryTree::CBaseCategoryTree(CDataManager& dataManager, QObject* parent)
    : TreeModel(parent)
    , m_dataManager(dataManager)
{
}

CBaseCategoryTree::~CBaseCategoryTree()
{
    m_port.Close();
    m_threads.QuitAll(true);
}

void CBaseCategoryTree::Read()
{
    m_threads.QuitAll(false);
    m_threads.Start(
        u"Read catalog tree"_s, [this, port = m_port, read = GetReader()](orv::CThreadStore::CQuitThread& quit) {
            port.Post([this, branches = read(m_dataManager), stop = quit.GetStopToken()] {
                if (stop.stop_requested())
                    return; // a newer one is on its way
                Take(Top(), branches);
                Q_EMIT ReadDone();
            });
        });
}

void CBaseCategoryTree::SortByName(std::vector<Branch>& branches)
{
    std::ranges::sort(branches,
        [](const Branch& a, const Branch& b) { return orv::CompareNamesLogically(a.item.name, b.item.name) < 0; });
}

void CBaseCategoryTree::Take(Node& node, const std::vector<Branch>& branches)
{
    std::vector<CatalogTreeItem> items;
    for (const Branch& branch : branches)
        items.push_back(branch.item);
    SetChildren(node, items);
    for (size_t i = 0; i < branches.size(); ++i)
        Take(*node.children[i], branches[i].below);
}

QModelIndex CBaseCategoryTree::FindItem(const CatalogTreeItem& item) const
{
    const std::function<const Node*(const Node&)> find = [&](const Node& node) -> const Node* {
        for (const auto& child : node.children) {
            if (child->item.IsSame(item))
                return child.get();
            if (const Node* found = find(*child))
                return found;
        }
        return nullptr;
    };
    const Node* node = find(Top());
    return node ? IndexOf(*node) : QModelIndex();
}

QVariant CBaseCategoryTree::data(const QModelIndex& index, int role) const
{
    const CatalogTreeItem& item = GetItem(index);
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return item.name;
    case Qt::DecorationRole:
        return GetIcon(item);
    case Qt::FontRole:
        return item.kind == CatalogKind::Heading ? Look::Strong() : QVariant();
    case TreeKeyRole:
        return u"%1:%2"_s.arg(static_cast<int>(item.kind)).arg(item.id);
    default:
        return {};
    }
}

bool CBaseCategoryTree::setData(const QModelIndex& index, const QVariant& value, int role)
{
    const QString name = value.toString().trimmed();
    if (role == Qt::EditRole && !name.isEmpty() && name != GetItem(index).name)
        Q_EMIT RenameWanted(GetItem(index), name);
    return false; // the new name comes from the catalog
}

Qt::ItemFlags CBaseCategoryTree::flags(const QModelIndex& index) const
{
    const CatalogTreeItem& item = GetItem(index);
    Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsDropEnabled;
    if (item.kind != CatalogKind::Heading)
        flags |= Qt::ItemIsSelectable;
    if (item.HasOwnName())
        flags |= Qt::ItemIsEditable;
    if (item.CanBeDragged())
        flags |= Qt::ItemIsDragEnabled;
    return flags;
}
