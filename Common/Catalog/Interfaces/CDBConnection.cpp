#include "Common/Catalog/Interfaces/CDBConnection.h"

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"

// Until the table engine is there, every catalog answers that it has none; folders can be browsed all the same.
class CDBConnectionCore { };

CDBConnection::CDBConnection() = default;
CDBConnection::~CDBConnection() = default;

CatalogResult CDBConnection::Connect(const QString&, CatalogAccess)
{
    return CatalogResult::NoEngine;
}

CatalogResult CDBConnection::CreateCatalog(const QString&, bool, bool)
{
    return CatalogResult::NoEngine;
}

CatalogResult CDBConnection::Disconnect()
{
    return CatalogResult::Success;
}

CatalogResult CDBConnection::StartOptimization(uint32_t)
{
    return CatalogResult::NoEngine;
}

CatalogResult CDBConnection::EndOptimization()
{
    return CatalogResult::NoEngine;
}

bool CDBConnection::IsConnected() const
{
    return false;
}

CDBInterfaceBase* CDBConnection::Find(std::type_index) const
{
    return nullptr;
}
