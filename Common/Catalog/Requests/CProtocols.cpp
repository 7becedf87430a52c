#include "Common/Catalog/Requests/CProtocols.h"

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Requests/CAssetDatabase.h"
#include "Common/Catalog/Requests/CatalogNotifications.h"
#include "Common/Catalog/Requests/CConnectionManager.h"

CLocalDatabase::CLocalDatabase(QString folder)
    : CAssetDatabase(std::move(folder), CLocalProtocols::Get())
{
}

CLocalProtocols& CLocalProtocols::Get()
{
    static CLocalProtocols protocols;
    return protocols;
}

CatalogResult CLocalProtocols::Run(CAssetDatabase& database, const Call& call)
{
    CConnectionManager& connections = CConnectionManager::Get();
    CDBConnection* connection = nullptr;
    CatalogResult result = connections.ObtainConnection(database.GetPath(), database.GetConnection(), connection);
    if (result == CatalogResult::Success) {
        CDBInterfaceBase* const answering = connection->Find(call.type);
        result = answering ? call.run(*answering) : CatalogResult::NotSupported;
        if (result == CatalogResult::EngineError && connection->Disconnect() != CatalogResult::Success)
            qWarning("a broken catalog connection didn't close");
    }
    if (connection)
        connections.ReleaseConnection(*connection);
    DispatchPendingNotifications();
    return result == CatalogResult::Success ? CatalogResult::Done : result;
}
