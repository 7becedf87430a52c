// Copies single fields between asset records.
#pragma once

#include "Common/Catalog/Records/CDBAssetRec.h"

// The fields of the mask; marks them as loaded in `to`.
void CopyAssetFields(const CDBAssetRec& from, CDBAssetRec& to, AssetField::Mask fields);
