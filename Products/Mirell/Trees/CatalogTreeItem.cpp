#include "Products/Mirell/Trees/CatalogTreeItem.h"

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Products/Mirell/Search/SavedSearch.h"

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

bool CatalogTreeItem::TakesPictures() const
{
    switch (kind) {
    case CatalogKind::Heading:
    case CatalogKind::SavedSearch:
        return false;
    case CatalogKind::Special:
        return id == SpecialTagged;
    case CatalogKind::Collection:
        return !(attributes & (CollectionAttribute::Smart | CollectionAttribute::Set));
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

bool CreateCatalogItem(CDataManager& data, const CatalogTreeItem& item, int64_t parentId)
{
    return ByKind(
        data, item.kind,
        [&](CCategoryHelper& helper) {
            CDBCategoryRec category;
            return helper.CreateCategory(parentId, item.name, category);
        },
        [&](CKeywordHelper& helper) {
            CDBKeywordRec keyword;
            return helper.AddKeyword(parentId, item.name, keyword);
        },
        [&](CCollectionHelper& helper) {
            CDBCollectionRec collection{.NAME = item.name, .ATTRIBS = item.attributes};
            return helper.CreateCollection(parentId, collection);
        });
}

bool RenameCatalogItem(CDataManager& data, const CatalogTreeItem& item, const QString& name)
{
    if (item.kind == CatalogKind::SavedSearch)
        return !name.contains(u'/') && !SavedSearchExists(name) && RenameSavedSearch(item.name, name);
    return ByKind(
        data, item.kind, [&](auto& helper) { return helper.RenameCategory(item.id, name); },
        [&](auto& helper) { return helper.RenameKeyword(item.id, name); },
        [&](auto& helper) { return helper.RenameCollection(item.id, name); });
}

bool DeleteCatalogItem(CDataManager& data, const CatalogTreeItem& item)
{
    if (item.kind == CatalogKind::SavedSearch)
        return DeleteSavedSearch(item.name).has_value();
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

bool GiveCatalogItem(
    CDataManager& data, const CatalogTreeItem& item, const CDirRefTable& entries, const std::stop_token& quit)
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
            data, item.kind, [&](auto& helper) { return helper.AssignEntries(item.id, entries, quit); },
            [&](auto& helper) { return helper.AssignKeywords({item.id}, entries, quit); },
            [&](auto& helper) { return helper.AssignEntries(item.id, entries, quit); });
    }
}

bool HasCatalogItem(CDataManager& data, const CatalogTreeItem& item, const CDirRefTable& entries)
{
    const auto forAll = [&](const std::map<int64_t, LinkStatus>& status) {
        const auto found = status.find(item.id);
        return found != status.end() && found->second == LinkStatus::All;
    };
    return ByKind(
        data, item.kind, [&](auto& helper) { return forAll(helper.GetEntryCategories(entries)); },
        [&](auto& helper) { return forAll(helper.GetEntryKeywords(entries)); }, [](auto&) { return false; });
}

bool TakeCatalogItem(CDataManager& data, const CatalogTreeItem& item, const CDirRefTable& entries)
{
    return ByKind(
        data, item.kind, [&](auto& helper) { return helper.RemoveEntries(item.id, entries); },
        [&](auto& helper) { return helper.RemoveKeyword(item.id, entries); },
        [&](auto& helper) { return helper.RemoveEntries(item.id, entries); });
}
