// Between the values that people see and those that a catalog record holds for its metadata fields.
#pragma once

#include "Common/Catalog/Records/CDBFieldValue.h"
#include "Common/Metadata/MetadataValue.h"

// Where a record keeps the field's value. Fields that the catalog doesn't have are kept in memory only.
[[nodiscard]] inline int64_t GetFieldKey(const CMetadataFieldDefn& field)
{
    return field.catalogFieldID ? field.catalogFieldID : -1 - int64_t{field.GetTag()};
}

// False when the value doesn't fit the field.
bool StoreFieldValue(const CMetadataFieldDefn& field, const MetadataValue& value, CDBFieldValueRecMap& values);

// False when there is none, or an empty one.
bool ReadFieldValue(const CMetadataFieldDefn& field, const CDBFieldValueRecMap& values, MetadataValue& value);
