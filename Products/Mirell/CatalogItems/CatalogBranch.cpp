#include "Products/Mirell/CatalogItems/CatalogBranch.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Utils/PathUtils.h"

#include <unordered_map>

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_refusedInNames = "\\/:*?\"<>|"_L1;

using ItemsByParent = std::unordered_map<int64_t, std::vector<CatalogTreeItem>>;

CatalogBranches Collect(ItemsByParent& items, int64_t parentId)
{
    CatalogBranches branches;
    for (const CatalogTreeItem& item : std::exchange(items[parentId], {}))
        branches.push_back({item, Collect(items, item.id)});
    std::ranges::stable_sort(branches, [](const CatalogBranch& a, const CatalogBranch& b) {
        return orv::CompareNamesLogically(a.item.name, b.item.name) < 0;
    });
    return branches;
}

// A record whose parent is lost stands at the top.
template<class Record, class ToItem>
void AddRecords(ItemsByParent& items, const CollectionClass<Record>& records, ToItem toItem)
{
    for (const Record& record : records)
        items[records.Contains(record.PRNT_ID) ? record.PRNT_ID : 0].push_back(toItem(record));
}

} // namespace

CatalogBranches ReadBranches(CDataManager& data, CatalogKind kind)
{
    if (!data.GetDatabase())
        return {};
    ItemsByParent items;
    if (kind == CatalogKind::Category)
        for (const CategoryTree& tree : data.GetCategoryHelper()->GetCategoryTrees())
            AddRecords(items, tree.categories, [&](const CDBCategoryRec& category) {
                return CatalogTreeItem{
                    kind, category.CAT_ID, category.NAME, category.PRNT_ID == 0 ? tree.root.ICON_ID : 0};
            });
    else if (kind == CatalogKind::Keyword)
        for (const CDBKeywordTree& tree : data.GetKeywordHelper()->GetKeywordTrees())
            AddRecords(items, tree, [&](const CDBKeywordRec& keyword) {
                return CatalogTreeItem{kind, keyword.KW_ID, keyword.NAME};
            });
    else if (kind == CatalogKind::Collection)
        for (const CDBCollectionTree& tree : data.GetCollectionHelper()->GetCollectionTrees())
            AddRecords(items, tree, [&](const CDBCollectionRec& collection) {
                return CatalogTreeItem{kind, collection.COL_ID, collection.NAME, 0, collection.ATTRIBS};
            });
    return Collect(items, 0);
}

// Finding

const CatalogBranch* FindBranch(const CatalogBranches& branches, int64_t id)
{
    for (const CatalogBranch& branch : branches)
        if (const CatalogBranch* found = branch.item.id == id ? &branch : FindBranch(branch.below, id))
            return found;
    return nullptr;
}

const CatalogBranches& GetChildren(const CatalogBranches& branches, int64_t parentId)
{
    const CatalogBranch* parent = parentId == 0 ? nullptr : FindBranch(branches, parentId);
    return parent ? parent->below : branches;
}

std::vector<CatalogTreeItem> GetWayTo(const CatalogBranches& branches, int64_t id)
{
    for (const CatalogBranch& branch : branches) {
        if (branch.item.id == id)
            return {branch.item};
        if (auto way = GetWayTo(branch.below, id); !way.empty()) {
            way.insert(way.begin(), branch.item);
            return way;
        }
    }
    return {};
}

// Names

const CatalogBranch* FindChild(const CatalogBranches& siblings, const QString& name)
{
    const auto found = std::ranges::find_if(
        siblings, [&](const CatalogBranch& each) { return each.item.name.compare(name, Qt::CaseInsensitive) == 0; });
    return found == siblings.end() ? nullptr : &*found;
}

QString MakeUniqueName(const CatalogBranches& siblings, const QString& name)
{
    QString candidate = name;
    for (int number = 2; FindChild(siblings, candidate); ++number) {
        const QString end = u" (%1)"_s.arg(number);
        candidate = name.left(LongestItemName - end.size()) + end;
    }
    return candidate;
}

bool IsValidItemName(const QString& name)
{
    return !name.isEmpty() && name.size() <= LongestItemName && name != u".." && name.lastIndexOf(u'.') != 0
        && std::ranges::none_of(name, [](QChar letter) { return s_refusedInNames.contains(letter); });
}

QString ToValidItemName(const QString& name)
{
    QString valid = name.trimmed().left(LongestItemName);
    for (QChar& letter : valid)
        if (s_refusedInNames.contains(letter))
            letter = u'_';
    return IsValidItemName(valid) ? valid : u'_' + valid.mid(1);
}

// Merging

namespace {

// Of the target's children, the one of that name; the source may be one of them itself.
const CatalogBranch* FindTwin(const CatalogBranch& child, const CatalogBranch& source, const CatalogBranch& target)
{
    const CatalogBranch* const twin = FindChild(target.below, child.item.name);
    return twin && twin->item.id != source.item.id ? twin : nullptr;
}

} // namespace

std::vector<std::pair<int64_t, int64_t>> FindMergers(const CatalogBranch& source, const CatalogBranch& target)
{
    std::vector<std::pair<int64_t, int64_t>> mergers{{source.item.id, target.item.id}};
    for (const CatalogBranch& child : source.below)
        if (const CatalogBranch* const twin = FindTwin(child, source, target);
            twin && child.item.CanBeMergedInto(twin->item)) {
            const auto below = FindMergers(child, *twin);
            mergers.insert(mergers.end(), below.begin(), below.end());
        }
    return mergers;
}

bool MergeBranches(CDataManager& data, const CatalogBranch& source, const CatalogBranch& target)
{
    CatalogBranches siblings = target.below;
    for (const CatalogBranch& child : source.below) {
        const CatalogBranch* const twin = FindTwin(child, source, target);
        if (twin && child.item.CanBeMergedInto(twin->item)) {
            if (!MergeBranches(data, child, *twin))
                return false;
            continue;
        }
        CatalogTreeItem moved = child.item;
        if (twin) // a smart collection, say: both stay
            moved.name = MakeUniqueName(siblings, moved.name);
        if ((moved.name != child.item.name && !RenameCatalogItem(data, moved, moved.name))
            || !MoveCatalogItem(data, moved, target.item.id))
            return false;
        siblings.push_back({moved});
    }
    return ShareCatalogItem(data, source.item, target.item.id) && DeleteCatalogItem(data, source.item);
}
