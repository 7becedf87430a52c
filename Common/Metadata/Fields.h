// The metadata fields that the program knows: what fields.def, groups.def and lookups.def list.
#pragma once

#include "Common/Metadata/FieldKind.h"

#include <span>
#include <string_view>

using METADATA_TAG = int; // the number of a field, 0 to 529

#define FIELD(number, name, ...) name = number,
enum : METADATA_TAG {
#include "Common/Metadata/fields.def"
};
#undef FIELD

constexpr METADATA_TAG MetadataTagCount = 530;
constexpr int MetadataGroupCount = 30;

// Which metadata of a file a field comes from, and so what its key means.
enum class FieldSource : uint8_t {
    Program, // known without metadata: names, sizes, catalog data
    Exif,    // tag; GPS tags + 45056, interoperability tags + 49152
    Iptc,    // IptcKey()
    Own,     // our own metadata: 1 to 18
    Media,   // audio and video
    MakerNote
};

enum class FieldStyle { Plain, DateAndTime, Other, WithCommas };

// Where a field is offered.
namespace FieldListing {
enum : uint32_t { FirstColumn = 0x01, InChoosers = 0x02, InSearches = 0x04, TileLine = 0x20 };
}

struct FieldInfo {
    METADATA_TAG tag;
    const char* name; // "MDSF_DB_RATING"
    FieldKind kind;
    FieldSource source;
    uint32_t key;
    int group; // -1: never shown
    int text;  // number of the display name
    int order;
    uint32_t listFlags; // of FieldListing
    FieldStyle style;
    uint32_t marks;
    uint64_t assetBit;
    int values; // the text that names the field's list of built-in values; 0 none

    [[nodiscard]] bool IsReadOnly() const { return marks & 1; }
    [[nodiscard]] bool IsRightAligned() const { return marks & 2; }
    [[nodiscard]] bool IsAlwaysShown() const { return marks & 4; } // in property lists, also without a value
    [[nodiscard]] bool IsFromOnline() const { return marks & 8; }  // taken over from the online storage
};

struct FieldGroupInfo {
    int group, text, icon, order, parent;
};

// A value that some fields can have.
struct BuiltInValue {
    int list;        // FieldInfo::values
    const char* key; // as files hold it
    int text;
};

[[nodiscard]] std::span<const FieldInfo> GetMetadataFields(); // in the order in which groups show them
[[nodiscard]] std::span<const FieldGroupInfo> GetMetadataGroups();
[[nodiscard]] std::span<const BuiltInValue> GetBuiltInValues(); // list by list

[[nodiscard]] const FieldInfo& GetFieldInfo(METADATA_TAG tag); // 0 to 529
[[nodiscard]] const FieldInfo* FindFieldByName(std::string_view name);
// -1 when no field has this key. The maker note (tag 37500) answers its stored form.
[[nodiscard]] METADATA_TAG GetFieldIdForKey(FieldSource source, uint32_t key);

// The common field that a maker's field stands for, such as the lens; -1 when there is none.
[[nodiscard]] METADATA_TAG GetAliasTag(METADATA_TAG makerTag);

constexpr uint32_t IptcKey(int record, int dataset)
{
    return static_cast<uint32_t>(dataset * 65536 + record);
}

constexpr bool IsCatalogField(METADATA_TAG tag)
{
    return tag >= 17 && tag <= 45;
}
constexpr bool IsExifField(METADATA_TAG tag)
{
    return (tag >= 56 && tag <= 177) || (tag >= 202 && tag <= 490);
}
constexpr bool IsIptcField(METADATA_TAG tag)
{
    return tag >= 491 && tag <= 528;
}
