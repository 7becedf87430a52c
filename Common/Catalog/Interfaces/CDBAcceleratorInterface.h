// CDBAcceleratorInterface: the keys that assign categories and keywords.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/UpkeepRecords.h"

#include <unordered_map>
#include <vector>

class CDBAcceleratorInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    static constexpr int64_t Browsing = 1; // the type of the keys that work in the Manage mode

    CatalogResult GetAcceleratorsByTableTypeID(int64_t typeID, std::unordered_map<int32_t, CDBAccelRec>& accelerators);
    // One without a category and a keyword frees its key.
    CatalogResult UpdateAcceleratorsByTableTypeID(int64_t typeID, std::vector<CDBAccelRec>& accelerators);
};
