// What the selected pictures have in common in each metadata field, and where they differ.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Metadata/MetadataValue.h"

#include <map>

struct MergedValue {
    MetadataValue value; // the one that all share; unset when there is none
    bool differs = false;

    // Of lists, keywords, categories and collections: everything that one of the pictures has, by name.
    struct Item {
        QString text;
        bool isPartial = false; // not all of them have it
        int64_t id = 0;         // of a keyword, category or collection
    };
    std::vector<Item> items = {};

    [[nodiscard]] QString GetText() const; // for display
    [[nodiscard]] bool IsEmpty() const { return !differs && GetText().isEmpty(); }
};
using MergedValueMap = std::map<METADATA_TAG, MergedValue>;

// Of more entries only marks and assignments are compared, and other fields count as different: all fields of a
// million would take minutes and gigabytes.
constexpr int MostCompared = 20'000;

// Reads the catalog in few requests, and the files that it doesn't know. Stops early when asked to; what is missing
// then doesn't matter.
[[nodiscard]] MergedValueMap MergeValues(const CDirRefTable& entries, const std::vector<METADATA_TAG>& tags,
    CDataManager& dataManager, const std::stop_token& quit = {});

// As the picture's file or sidecar has it just now, whatever the catalog says.
[[nodiscard]] MetadataValue ReadFromFile(const IDirEntry& entry, METADATA_TAG tag);

// Words that are added and taken away one by one. Other fields with several values are one text: two creators differ.
[[nodiscard]] constexpr bool IsListOfWords(METADATA_TAG tag)
{
    return tag == MDSF_DB_KEYWORDS || tag == MDSF_IPTC_KEYWORDS || tag == MDSF_IPTC_SUPPLEMENTALCATEGORIES;
}

[[nodiscard]] constexpr bool IsAssignedField(METADATA_TAG tag) // what the catalog keeps as assignments
{
    return tag == MDSF_DB_KEYWORDS || tag == MDSF_DB_CATEGORIES || tag == MDSF_DB_COLLECTIONS;
}
