#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"

#include <QDataStream>
#include <QMimeData>

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_mimeType = "application/x-mirell-catalog-item"_L1;

// Calls one of three with the helper of the item's kind. False without a catalog.
template<class Categories, class Keywords, class Collections>
bool ByKind(CDataManager& data, CatalogKind kind, Categories categories, Keywords keywords, Collections collections)
{
    if (!data.GetDatabase())
        return false;
    switch (kind) {
    case CatalogKind::Category:
        return categories(*data.GetCategoryHelper());
    case CatalogKind::Keyword:
        return keywords(*data.GetKeywordHelper());
    case CatalogKind::Collection:
        return collections(*data.GetCollectionHelper());
    default:
        return false;
    }
}

} // namespace

bool CatalogTreeItem::IsSet() const
{
    return kind == CatalogKind::Collection && attributes & CollectionAttribute::Set;
}

bool CatalogTreeItem::IsSmart() const
{
    return kind == CatalogKind::Collection && attributes & CollectionAttribute::Smart;
}

bool CatalogTreeItem::IsTarget() const
{
    return kind == CatalogKind::Collection && attributes & CollectionAttribute::Target;
}

bool CatalogTreeItem::Takes(const CDirRefTable& entries) const
{
    return IsSet() ? std::ranges::all_of(entries, [](const auto& entry) { return entry->IsFolder(); })
                   : TakesPictures();
}

bool CatalogTreeItem::CanBeDeleted() const
{
    return HasOwnName() && !(attributes & CollectionAttribute::Permanent);
}

bool CatalogTreeItem::CanBeMergedInto(const CatalogTreeItem& other) const
{
    return IsOwn() && kind == other.kind && id != other.id && IsSet() == other.IsSet() && !IsSmart()
        && !other.IsSmart();
}

bool CatalogTreeItem::TakesPictures() const
{
    switch (kind) {
    case CatalogKind::Heading:
    case CatalogKind::SavedSearch:
    case CatalogKind::Person:
    case CatalogKind::Field:
    case CatalogKind::Property:
        return false;
    case CatalogKind::Special:
        return id == SpecialTagged;
    case CatalogKind::Collection:
        return !IsSmart() && !IsSet();
    default:
        return true;
    }
}

QMimeData* MakeCatalogMimeData(const CatalogTreeItem& item)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << item.kind << qint64(item.id) << item.name << item.attributes;
    auto* data = new QMimeData;
    data->setData(s_mimeType, bytes);
    return data;
}

std::optional<CatalogTreeItem> GetCatalogItem(const QMimeData& data)
{
    CatalogTreeItem item;
    qint64 id = 0;
    QDataStream stream(data.data(s_mimeType));
    stream >> item.kind >> id >> item.name >> item.attributes;
    item.id = id;
    return stream.status() == QDataStream::Ok ? std::optional(item) : std::nullopt;
}

CatalogQuery MakeItemQuery(const CatalogTreeItem& item)
{
    switch (item.kind) {
    case CatalogKind::Category:
        return {.categories = {item.id}};
    case CatalogKind::Collection:
        return {.collections = {item.id}};
    case CatalogKind::Keyword:
        return {.keywords = {item.id}};
    case CatalogKind::Person:
        return {.persons = {item.id}};
    case CatalogKind::Rating:
        return {.ratings = {static_cast<int>(item.id)}};
    case CatalogKind::Label:
        return {.labels = {item.id == 0 ? QString() : item.name}};
    case CatalogKind::Special:
        return {.special = static_cast<uint32_t>(item.id)};
    case CatalogKind::Property:
        return {.properties = {{item.attributes, {item.value}}}};
    default:
        return {.findsNothing = true};
    }
}

bool CreateCatalogItem(CDataManager& data, CatalogTreeItem& item, int64_t parentId)
{
    return ByKind(
        data, item.kind,
        [&](CCategoryHelper& helper) {
            CDBCategoryRec category;
            const bool done = helper.CreateCategory(parentId, item.name, category);
            item.id = category.CAT_ID;
            return done;
        },
        [&](CKeywordHelper& helper) {
            CDBKeywordRec keyword;
            const bool done = helper.AddKeyword(parentId, item.name, keyword);
            item.id = keyword.KW_ID;
            return done;
        },
        [&](CCollectionHelper& helper) {
            constexpr int plainIcon = 18334, smartIcon = 18335, setIcon = 18336;
            CDBCollectionRec collection{.NAME = item.name,
                .ATTRIBS = item.attributes & ~CollectionAttribute::Target,
                .ICON_ID = item.IsSet() ? setIcon
                    : item.IsSmart()    ? smartIcon
                                        : plainIcon};
            const bool done = helper.CreateCollection(parentId, collection);
            item.id = collection.COL_ID;
            return done && (!item.IsTarget() || helper.SetTargetCollection(item.id));
        });
}

bool RenameCatalogItem(CDataManager& data, const CatalogTreeItem& item, const QString& name)
{
    return ByKind(
        data, item.kind, [&](auto& helper) { return helper.RenameCategory(item.id, name); },
        [&](auto& helper) { return helper.RenameKeyword(item.id, name); },
        [&](auto& helper) { return helper.RenameCollection(item.id, name); });
}

bool DeleteCatalogItem(CDataManager& data, const CatalogTreeItem& item)
{
    return ByKind(
        data, item.kind, [&](auto& helper) { return helper.DeleteCategory(item.id); },
        [&](auto& helper) { return helper.DeleteKeyword(item.id); },
        [&](auto& helper) { return helper.DeleteCollection(item.id); });
}

bool MoveCatalogItem(CDataManager& data, const CatalogTreeItem& item, int64_t parentId)
{
    return ByKind(
        data, item.kind, [&](auto& helper) { return helper.MoveCategory(item.id, parentId); },
        [&](auto& helper) { return helper.MoveKeyword(item.id, parentId); },
        [&](auto& helper) { return helper.MoveCollection(item.id, parentId); });
}

bool CopyCatalogItem(CDataManager& data, const CatalogTreeItem& item, int64_t parentId)
{
    int64_t copyId = 0;
    return ByKind(
        data, item.kind, [&](auto& helper) { return helper.CopyCategory(item.id, parentId, copyId); },
        [&](auto& helper) {
            CDBKeywordRec copy;
            return helper.CopyKeyword(item.id, parentId, copy);
        },
        [&](auto& helper) { return helper.CopyCollection(item.id, parentId, copyId); });
}

bool ShareCatalogItem(CDataManager& data, const CatalogTreeItem& item, int64_t otherId)
{
    return ByKind(
        data, item.kind, [&](auto& helper) { return helper.MergeCategories(item.id, otherId); },
        [&](auto& helper) { return helper.MergeKeywords(item.id, otherId); },
        [&](auto& helper) { return helper.MergeCollections(item.id, otherId); });
}

// When the catalog doesn't answer, it may be.
bool IsCatalogItemUsed(CDataManager& data, const CatalogTreeItem& item)
{
    bool found = false;
    const CatalogResult result = RunCatalogQuery(data, MakeItemQuery(item), {}, [&](const CDirRefTable& entries) {
        found |= !entries.IsEmpty();
        return !found;
    });
    return found || result != CatalogResult::Done;
}

bool GiveCatalogItem(CDataManager& data, const CatalogTreeItem& item, const CDirRefTable& entries)
{
    const auto each = [&](auto change) {
        bool done = true;
        for (const auto& entry : entries)
            done &= change(*entry);
        return done;
    };
    switch (item.kind) {
    case CatalogKind::Rating:
        return each([&](IDirEntry& entry) { return entry.SetRating(static_cast<int>(item.id)); });
    case CatalogKind::Label:
        return each([&](IDirEntry& entry) { return entry.SetLabel(item.id == 0 ? QString() : item.name); });
    case CatalogKind::Special:
        return each([&](IDirEntry& entry) { return entry.SetTagged(true); });
    default:
        return ByKind(
            data, item.kind, [&](auto& helper) { return helper.AssignEntries(item.id, entries); },
            [&](auto& helper) { return helper.AssignKeywords({item.id}, entries); },
            [&](auto& helper) { return helper.AssignEntries(item.id, entries); });
    }
}

bool HasCatalogItem(CDataManager& data, const CatalogTreeItem& item, const CDirRefTable& entries)
{
    return GetSharedCatalogItems(data, item.kind, entries).contains(item.id);
}

std::set<int64_t> GetSharedCatalogItems(CDataManager& data, CatalogKind kind, const CDirRefTable& entries)
{
    std::set<int64_t> shared;
    const auto take = [&](const std::map<int64_t, LinkStatus>& status) {
        for (const auto& [id, link] : status)
            if (link == LinkStatus::All)
                shared.insert(id);
        return true;
    };
    ByKind(
        data, kind, [&](auto& helper) { return take(helper.GetEntryCategories(entries)); },
        [&](auto& helper) { return take(helper.GetEntryKeywords(entries)); },
        [&](auto& helper) { return take(helper.GetEntryCollections(entries)); });
    // The status speaks only of pictures that the catalog has.
    const auto isUnknown = [](const auto& entry) { return entry->GetAssetID(LoadMode::Catalog) == 0; };
    if (!shared.empty() && std::ranges::any_of(entries, isUnknown))
        shared.clear();
    return shared;
}

bool TakeCatalogItem(CDataManager& data, const CatalogTreeItem& item, const CDirRefTable& entries)
{
    return ByKind(
        data, item.kind, [&](auto& helper) { return helper.RemoveEntries(item.id, entries); },
        [&](auto& helper) { return helper.RemoveKeyword(item.id, entries); },
        [&](auto& helper) { return helper.RemoveEntries(item.id, entries); });
}
