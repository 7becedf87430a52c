// CMetadataHandler: the metadata fields as the open catalog defines them, and the lists of their values.
//
// What is the same in every catalog (names, groups, kinds) stands in Common/Metadata/Fields.h. Built once; any thread
// may use it afterwards. Only the functions that change a list, and FindLookupItem, ask the catalog.
#pragma once

#include "Common/Metadata/CMetadataFieldDefn.h"

#include <array>
#include <memory>
#include <unordered_map>

class CDatabaseAccess;

class CMetadataHandler {
public:
    explicit CMetadataHandler(CDatabaseAccess& database);

    // Another program took the catalog meanwhile, so that fields or values are missing.
    [[nodiscard]] bool IsCutShort() const { return m_isCutShort; }

    [[nodiscard]] const CMetadataFieldDefn& GetFieldDefinition(METADATA_TAG tag) const
    {
        return *m_fields.at(static_cast<size_t>(tag));
    }
    [[nodiscard]] int64_t GetCatalogFieldID(METADATA_TAG tag) const
    {
        return GetFieldDefinition(tag).catalogFieldID;
    }                                                                        // 0: none
    [[nodiscard]] METADATA_TAG TagFromCatalogFieldID(int64_t fieldID) const; // -1: none
    // Exact names as people read them; -1: none.
    [[nodiscard]] static METADATA_TAG FindTagByDisplayName(const QString& group, const QString& field);

    // What a catalog has to read so that these fields can be shown.
    struct LoadRequest {
        uint64_t fields = 0; // AssetField bits
        std::vector<int64_t> fieldIDs;
    };
    void AddToLoadRequest(METADATA_TAG tag, LoadRequest& request) const;

    // The item of the field's list with just this value.
    std::optional<CDBLookupListItemRec> FindLookupItem(METADATA_TAG tag, const QString& value);
    // Added when missing; its key is the value when there is none.
    std::optional<CDBLookupListItemRec> ObtainLookupItem(
        METADATA_TAG tag, const QString& value, const QString& key = {});
    // A value that pictures have stays as it is, since their files have it, too.
    bool IsLookupListItemFree(int64_t itemID);
    bool RenameLookupListItem(METADATA_TAG tag, int64_t itemID, const QString& value);
    bool DeleteLookupListItem(METADATA_TAG tag, int64_t itemID);
    bool EditLookupListItem(METADATA_TAG tag, CDBLookupListItemRec item); // also when pictures have it

private:
    void ReadFieldSet();
    bool ReadLookupItems(CMetadataFieldDefn& definition); // false: another program has the catalog

    CDatabaseAccess& m_database;
    std::array<std::unique_ptr<CMetadataFieldDefn>, MetadataTagCount> m_fields;
    std::unordered_map<int64_t, METADATA_TAG> m_tags; // by catalog field
    bool m_isCutShort = false;
};

// The fields that a computed field is made of: the size text of the size, the dimensions of width and height.
[[nodiscard]] std::vector<METADATA_TAG> GetSourceTags(METADATA_TAG tag);
