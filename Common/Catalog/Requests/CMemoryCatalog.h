// CMemoryCatalog: an empty catalog that lives in memory alone and goes with its owner. All requests work on it.
//
//     CMemoryCatalog catalog;
//     if (catalog.GetState() == CatalogResult::Done)
//         CDatabaseRequestManager::AddFileType(&catalog, type);
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"
#include "Common/Catalog/Requests/CAssetDatabase.h"
#include "Common/Platform/CTemporaryFolder.h"

namespace Private {

struct CMemoryFolder { // made before the database that has it, and deleted after that
    orv::CTemporaryFolder folder{QStringLiteral("/dev/shm")};
};

} // namespace Private

class CMemoryCatalog
    : private Private::CMemoryFolder
    , public CLocalDatabase {
public:
    CMemoryCatalog();
    ~CMemoryCatalog();

    [[nodiscard]] CatalogResult GetState() const { return m_state; } // Done, or why there is none

private:
    CatalogResult m_state;
};
