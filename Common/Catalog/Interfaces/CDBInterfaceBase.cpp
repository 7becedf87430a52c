#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"

#include "Common/Catalog/Tables/CDBConnectionCore.h"

CDBTableManager& CDBInterfaceBase::Tables() const
{
    return m_core.Tables();
}

CatalogResult CDBInterfaceBase::CheckWritable() const
{
    return m_core.Access() == CatalogAccess::ReadOnly ? CatalogResult::ReadOnly : CatalogResult::Success;
}
