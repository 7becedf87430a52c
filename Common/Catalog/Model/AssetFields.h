// Single fields of asset records.
#pragma once

#include "Common/Catalog/Records/CDBAssetRec.h"

class IDirEntry;

// The fields of the mask; marks them as loaded in `to`.
void CopyAssetFields(const CDBAssetRec& from, CDBAssetRec& to, AssetField::Mask fields);
// Those of the mask in which the two agree.
[[nodiscard]] AssetField::Mask FindEqualFields(const CDBAssetRec& a, const CDBAssetRec& b, AssetField::Mask fields);

// What people say about a picture. Files may carry it, too, but the catalog's word counts.
constexpr AssetField::Mask OwnAssetFields = AssetField::RATING | AssetField::LABEL | AssetField::CAPTION
    | AssetField::AUTHOR | AssetField::NOTES | AssetField::ORVDATE | AssetField::TAGGED;

// Those of OwnAssetFields that the record has loaded and that say nothing.
[[nodiscard]] AssetField::Mask GetEmptyOwnFields(const CDBAssetRec& record);

// Size, times and attributes as the entry has them loaded, marked as changed. Nothing when it hasn't looked. A file
// that others have just moved is known again by what it was.
void PutFileFacts(const IDirEntry& entry, CDBAssetRec& record);
