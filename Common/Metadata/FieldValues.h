// The values that a file's metadata gives the metadata fields.
#pragma once

#include "Common/Metadata/CMetadataList.h"
#include "Common/Metadata/MetadataValue.h"

// Null for a field that isn't wanted.
using FieldDefinitions = std::function<const CMetadataFieldDefn*(METADATA_TAG)>;

// Every field that has a value, each once. `metadata` is what `list` splits into. Keywords, categories, collections and
// face regions are no such values: they stand in PictureSummary and OrvMetadata as texts. A list's values may be new to
// the catalog; their items then have no id.
[[nodiscard]] std::vector<MetadataValue> ReadFieldValues(const PictureMetadata& metadata, const CMetadataList& list,
    const FieldDefinitions& definitions = &CMetadataFieldDefn::FindBuiltIn);
