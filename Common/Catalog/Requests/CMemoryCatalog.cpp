#include "Common/Catalog/Requests/CMemoryCatalog.h"

#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Catalog/Requests/CDatabaseRequestManager.h"

CMemoryCatalog::CMemoryCatalog()
    : CLocalDatabase(folder.GetPath().isEmpty() ? QString() : folder.GetPath() + QStringLiteral("/Catalog"))
    , m_state(GetPath().isEmpty() ? CatalogResult::CatalogNotFound : CDatabaseRequestManager::CreateCatalog(this))
{
}

CMemoryCatalog::~CMemoryCatalog()
{
    CConnectionManager::Get().CloseCatalog(GetPath());
}
