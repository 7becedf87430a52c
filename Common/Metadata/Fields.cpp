#include "Common/Metadata/Fields.h"

#include <array>
#include <unordered_map>

namespace {

using enum FieldKind;
using enum FieldSource;
using enum FieldStyle;
using namespace FieldListing;
constexpr uint32_t ReadOnly = 1, RightAligned = 2, AlwaysShown = 4, FromOnline = 8;
constexpr auto Dataset = IptcKey;

#define FIELD(number, name, kind, source, key, group, text, order, flags, style, marks, bit, values)                   \
    {number, #name, kind, source, key, group, text, order, flags, style, marks, bit, values},
constexpr std::array<FieldInfo, MetadataTagCount> s_fields{{
#include "Common/Metadata/fields.def"
}};

#define GROUP(...) {__VA_ARGS__},
constexpr std::array<FieldGroupInfo, MetadataGroupCount> s_groups{{
#include "Common/Metadata/groups.def"
}};

#define VALUE(...) {__VA_ARGS__},
constexpr BuiltInValue s_values[] = {
#include "Common/Metadata/lookups.def"
};

struct FieldIndex {
    std::array<const FieldInfo*, MetadataTagCount> byTag{};
    std::unordered_map<uint64_t, METADATA_TAG> byKey;
    std::unordered_map<std::string_view, const FieldInfo*> byName;

    static uint64_t Key(FieldSource source, uint32_t key) { return static_cast<uint64_t>(source) << 32 | key; }

    FieldIndex()
    {
        for (const FieldInfo& field : s_fields) {
            byTag[static_cast<size_t>(field.tag)] = &field;
            byName[field.name] = &field;
            if (field.key)
                byKey[Key(field.source, field.key)] = field.tag;
        }
    }
};

const FieldIndex& Index()
{
    static const FieldIndex index;
    return index;
}

} // namespace

std::span<const FieldInfo> GetMetadataFields()
{
    return s_fields;
}

std::span<const FieldGroupInfo> GetMetadataGroups()
{
    return s_groups;
}

std::span<const BuiltInValue> GetBuiltInValues()
{
    return s_values;
}

const FieldInfo& GetFieldInfo(METADATA_TAG tag)
{
    return *Index().byTag.at(static_cast<size_t>(tag));
}

const FieldInfo* FindFieldByName(std::string_view name)
{
    const auto found = Index().byName.find(name);
    return found == Index().byName.end() ? nullptr : found->second;
}

METADATA_TAG GetFieldIdForKey(FieldSource source, uint32_t key)
{
    const auto found = Index().byKey.find(FieldIndex::Key(source, key));
    return found == Index().byKey.end() ? -1 : found->second;
}

METADATA_TAG GetAliasTag(METADATA_TAG makerTag)
{
    switch (makerTag) {
    case 212:
    case 252:
    case 341:
        return MDSF_EXIF_ISOSPEEDRATINGS;
    case 225:
    case 269:
    case 431:
        return MDSF_EXIF_LENSMODEL;
    case 224:
    case 268:
    case 351:
    case 393:
    case 452:
        return MDSF_MAKERNOTE_LENSTYPE;
    case 216:
    case 232:
    case 248:
    case 273:
    case 288:
    case 344:
    case 356:
    case 406:
        return MDSF_MAKERNOTE_WHITEBALANCE;
    case 217:
    case 261:
    case 277:
    case 317:
    case 353:
    case 413:
        return MDSF_MAKERNOTE_FLASHEXPOSURECOMP;
    default:
        return -1;
    }
}
