// The fixed columns of the asset table: which member of a record each one is, and its bit in the field masks.
#pragma once

#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/XBase/Field4.h"

#include <span>

struct AssetColumn {
    const char* name;
    AssetField::Mask bit;
    void (*read)(xbase::Field4&, CDBAssetRec&);
    void (*write)(xbase::Field4&, const CDBAssetRec&);
};
std::span<const AssetColumn> AssetColumns();

// Texts whose words can be searched. The words lie under these numbers in all catalogs; two of them are not the id
// that the field itself has.
struct AssetText {
    AssetField::Mask bit;
    QString CDBAssetRec::*text;
    int64_t wordFieldID;
};
inline constexpr AssetText AssetTexts[] = {
    {AssetField::CAPTION, &CDBAssetRec::CAPTION, 15},
    {AssetField::AUTHOR, &CDBAssetRec::AUTHOR, 17},
    {AssetField::NOTES, &CDBAssetRec::NOTES, 18},
    {AssetField::LABEL, &CDBAssetRec::LABEL, 389},
};
