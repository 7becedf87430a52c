#include "Common/Catalog/Interfaces/CDBConnection.h"

#include "Common/Catalog/Interfaces/CDBAcceleratorInterface.h"
#include "Common/Catalog/Interfaces/CDBActivityInterface.h"
#include "Common/Catalog/Interfaces/CDBAssetInterface.h"
#include "Common/Catalog/Interfaces/CDBCategoryInterface.h"
#include "Common/Catalog/Interfaces/CDBCollectionInterface.h"
#include "Common/Catalog/Interfaces/CDBFaceRecognitionInterface.h"
#include "Common/Catalog/Interfaces/CDBFaceRecognitionQueryInterface.h"
#include "Common/Catalog/Interfaces/CDBFieldSetInterface.h"
#include "Common/Catalog/Interfaces/CDBFileTypeInterface.h"
#include "Common/Catalog/Interfaces/CDBFolderInterface.h"
#include "Common/Catalog/Interfaces/CDBImportInterface.h"
#include "Common/Catalog/Interfaces/CDBKeywordInterface.h"
#include "Common/Catalog/Interfaces/CDBLookupListInterface.h"
#include "Common/Catalog/Interfaces/CDBMaintenanceInterface.h"
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Interfaces/CDBSyncDeviceInterface.h"
#include "Common/Catalog/Interfaces/CDBTestInterface.h"
#include "Common/Catalog/Interfaces/CDBThumbnailInterface.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"

CDBConnection::CDBConnection()
    : m_core(std::make_unique<CDBConnectionCore>())
{
}

CDBConnection::~CDBConnection() = default;

void CDBConnection::CreateInterfaces()
{
    const auto add = [this]<class... Interface>(std::type_identity<Interface>...) {
        (m_interfaces.emplace(typeid(Interface), std::make_unique<Interface>(*m_core)), ...);
    };
    add(std::type_identity<CDBAssetInterface>(), std::type_identity<CDBCategoryInterface>(),
        std::type_identity<CDBCollectionInterface>(), std::type_identity<CDBFieldSetInterface>(),
        std::type_identity<CDBFileTypeInterface>(), std::type_identity<CDBFolderInterface>(),
        std::type_identity<CDBKeywordInterface>(), std::type_identity<CDBLookupListInterface>(),
        std::type_identity<CDBQueryInterface>(), std::type_identity<CDBThumbnailInterface>(),
        std::type_identity<CDBAcceleratorInterface>(), std::type_identity<CDBTestInterface>(),
        std::type_identity<CDBFaceRecognitionInterface>(), std::type_identity<CDBFaceRecognitionQueryInterface>(),
        std::type_identity<CDBMaintenanceInterface>(), std::type_identity<CDBImportInterface>(),
        std::type_identity<CDBSyncDeviceInterface>(), std::type_identity<CDBActivityInterface>());
}

CDBInterfaceBase* CDBConnection::Find(std::type_index interface) const
{
    const auto found = m_interfaces.find(interface);
    return found == m_interfaces.end() ? nullptr : found->second.get();
}

CatalogResult CDBConnection::Connect(const QString& folder, CatalogAccess access)
{
    m_interfaces.clear();
    CATALOG_TRY(m_core->Connect(folder, access));
    if (access != CatalogAccess::ExclusiveWithoutTables) // they need open tables
        CreateInterfaces();
    return CatalogResult::Success;
}

CatalogResult CDBConnection::CreateCatalog(const QString& folder, bool stayConnected, bool replace)
{
    m_interfaces.clear();
    CATALOG_TRY(m_core->CreateCatalog(folder, stayConnected, replace));
    if (stayConnected)
        CreateInterfaces();
    return CatalogResult::Success;
}

CatalogResult CDBConnection::DeleteCatalog(const QString& folder)
{
    const CatalogResult result = m_core->DeleteCatalog(folder);
    if (!m_core->IsConnected())
        m_interfaces.clear();
    return result;
}

CatalogResult CDBConnection::Disconnect()
{
    m_interfaces.clear();
    return m_core->Disconnect();
}

CatalogResult CDBConnection::StartOptimization(uint32_t groups)
{
    return m_core->StartOptimization(groups);
}

CatalogResult CDBConnection::EndOptimization()
{
    return m_core->EndOptimization();
}

bool CDBConnection::IsConnected() const
{
    return m_core->IsConnected();
}

bool CDBConnection::IsOptimizing() const
{
    return m_core->IsOptimizing();
}

CatalogAccess CDBConnection::GetAccessMode() const
{
    return m_core->Access();
}

QString CDBConnection::GetDBPath() const
{
    return m_core->Folder();
}
