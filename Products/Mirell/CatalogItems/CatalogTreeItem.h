// CatalogTreeItem: one thing that pictures can be given, with what may be done to it.
//
// The operations ask the catalog: call them from a worker. They answer whether the catalog did it.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <optional>
#include <set>

class QMimeData;
struct CatalogQuery;

// A Field stands above its Properties: "Camera", "X100". The order is stored.
enum class CatalogKind {
    Heading,
    Category,
    Keyword,
    Rating,
    Label,
    Special,
    Collection,
    SavedSearch,
    Person,
    Field,
    Property
};

struct CatalogTreeItem {
    CatalogKind kind = CatalogKind::Heading;
    int64_t id = 0; // of the catalog; the stars, the number of the label, a bit of CatalogSpecial; a heading's text
    QString name = {};
    int iconId = 0;         // of a category at the top
    int32_t attributes = 0; // of a collection: CollectionAttribute; of a property: its field
    QString value = {};     // of a property, as the catalog has it

    [[nodiscard]] bool IsSame(const CatalogTreeItem& other) const { return kind == other.kind && id == other.id; }

    [[nodiscard]] bool IsHeading() const { return kind == CatalogKind::Heading || kind == CatalogKind::Field; }
    // People make, name, move and delete these.
    [[nodiscard]] bool IsOwn() const
    {
        return kind == CatalogKind::Category || kind == CatalogKind::Keyword || kind == CatalogKind::Collection;
    }
    [[nodiscard]] bool HasOwnName() const { return IsOwn() || kind == CatalogKind::SavedSearch; }
    [[nodiscard]] bool IsSet() const;
    [[nodiscard]] bool IsSmart() const;
    [[nodiscard]] bool IsTarget() const; // the one collection that takes pictures without a question
    [[nodiscard]] bool TakesPictures() const;
    [[nodiscard]] bool Takes(const CDirRefTable& entries) const; // a set takes folders, and makes collections of them
    [[nodiscard]] bool CanBeDeleted() const;
    [[nodiscard]] bool CanBeMergedInto(const CatalogTreeItem& other) const;
    [[nodiscard]] bool CanBeDragged() const { return IsOwn() || TakesPictures(); }
};

// Under the pointer, on its way to pictures or to another place in its tree.
[[nodiscard]] QMimeData* MakeCatalogMimeData(const CatalogTreeItem& item); // the caller's
[[nodiscard]] std::optional<CatalogTreeItem> GetCatalogItem(const QMimeData& data);

[[nodiscard]] CatalogQuery MakeItemQuery(const CatalogTreeItem& item); // for its pictures

// A new one below the parent; 0: at the top. It comes back with its id.
bool CreateCatalogItem(CDataManager& data, CatalogTreeItem& item, int64_t parentId);
bool RenameCatalogItem(CDataManager& data, const CatalogTreeItem& item, const QString& name);
bool DeleteCatalogItem(CDataManager& data, const CatalogTreeItem& item); // with all below it; the pictures stay
bool MoveCatalogItem(CDataManager& data, const CatalogTreeItem& item, int64_t parentId);
bool CopyCatalogItem(CDataManager& data, const CatalogTreeItem& item, int64_t parentId);
bool ShareCatalogItem(
    CDataManager& data, const CatalogTreeItem& item, int64_t otherId);                 // its pictures get that one, too
[[nodiscard]] bool IsCatalogItemUsed(CDataManager& data, const CatalogTreeItem& item); // by any picture

bool GiveCatalogItem(CDataManager& data, const CatalogTreeItem& item, const CDirRefTable& entries);
bool HasCatalogItem(CDataManager& data, const CatalogTreeItem& item, const CDirRefTable& entries); // all of them
// The ids of the items of this kind that all of them have.
[[nodiscard]] std::set<int64_t> GetSharedCatalogItems(
    CDataManager& data, CatalogKind kind, const CDirRefTable& entries);
bool TakeCatalogItem(CDataManager& data, const CatalogTreeItem& item, const CDirRefTable& entries);
