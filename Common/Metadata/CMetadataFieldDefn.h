// CMetadataFieldDefn: a metadata field as one open catalog defines it, with the values of its list.
//
// Made from the field's FieldInfo; the catalog then gives its own data kind and list. The list may grow while
// other threads look things up in it; everything else stands still once the definition is in use.
#pragma once

#include "Common/Metadata/Fields.h"

#include <mutex>
#include <optional>
#include <vector>

class CMetadataFieldDefn {
public:
    explicit CMetadataFieldDefn(const FieldInfo& info);

    // As the program brings it, with the built-in values: for tools, and until a catalog is open.
    [[nodiscard]] static const CMetadataFieldDefn& GetBuiltIn(METADATA_TAG tag);
    [[nodiscard]] static const CMetadataFieldDefn* FindBuiltIn(METADATA_TAG tag) { return &GetBuiltIn(tag); }

    [[nodiscard]] METADATA_TAG GetTag() const { return m_info->tag; }
    [[nodiscard]] const FieldInfo& GetInfo() const { return *m_info; }
    [[nodiscard]] QString GetDisplayName() const;
    [[nodiscard]] bool HasSameTag(const CMetadataFieldDefn& other) const { return GetTag() == other.GetTag(); }

    [[nodiscard]] FieldKind GetKind() const { return m_kind; }
    [[nodiscard]] FieldStyle GetStyle() const { return m_style; }
    [[nodiscard]] int GetSize() const { return m_size; } // characters; 0 no limit
    void SetKind(FieldKind kind);

    int64_t catalogFieldID = 0; // 0: the catalog has no such field

    [[nodiscard]] int64_t GetLookupListID() const { return m_lookupListID; }
    void SetLookupListID(int64_t id) { m_lookupListID = id; }

    // False when the kind has no list or the item has no id.
    bool AddLookupItem(const CDBLookupListItemRec& item);
    void SetLookupItems(std::vector<CDBLookupListItemRec> items); // in place of the present ones
    [[nodiscard]] std::vector<CDBLookupListItemRec> GetLookupItems() const;
    [[nodiscard]] std::optional<CDBLookupListItemRec> FindLookupItemByID(int64_t id) const;
    [[nodiscard]] std::optional<CDBLookupListItemRec> FindLookupItemByKey(const QString& key) const;
    [[nodiscard]] std::optional<CDBLookupListItemRec> FindLookupItemByValue(const QString& value) const;

private:
    const FieldInfo* m_info;
    FieldKind m_kind;
    FieldStyle m_style;
    int m_size = 0;
    int64_t m_lookupListID = 0;

    mutable std::mutex m_lock; // guards the items
    std::vector<CDBLookupListItemRec> m_items;
};
