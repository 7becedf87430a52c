// CDBConnection: one open connection to a catalog folder, with an object for each group of requests.
//
//     CDBConnection connection;
//     CATALOG_TRY(connection.Connect(folder, CatalogAccess::Shared));
//     return connection.Get<CDBKeywordInterface>()->AddKeyword(0, keyword);
//
// Opening a catalog may repair its tables and take a while: never on the window's thread. One thread at a time uses a
// connection. After EngineError from any method it is broken: Disconnect before it is used again.
#pragma once

#include "Common/Catalog/Records/CatalogAccess.h"
#include "Common/Catalog/Records/CatalogResult.h"

#include <QString>

#include <cstdint>
#include <memory>
#include <typeindex>
#include <unordered_map>

class CDBConnectionCore;
class CDBInterfaceBase;

class CDBConnection {
public:
    CDBConnection();
    ~CDBConnection();
    CDBConnection(const CDBConnection&) = delete;
    CDBConnection& operator=(const CDBConnection&) = delete;

    // `folder` is a path of the file system. CatalogNotFound also when the folder holds no catalog.
    CatalogResult Connect(const QString& folder, CatalogAccess access);
    // Makes the folder when it is missing. Stays connected exclusively when asked.
    CatalogResult CreateCatalog(const QString& folder, bool stayConnected, bool replace);
    CatalogResult DeleteCatalog(const QString& folder = {}); // only over an exclusive connection
    CatalogResult Disconnect();

    CatalogResult StartOptimization(uint32_t groups);
    CatalogResult EndOptimization();

    [[nodiscard]] bool IsConnected() const;
    [[nodiscard]] bool IsOptimizing() const;
    [[nodiscard]] CatalogAccess GetAccessMode() const;
    [[nodiscard]] QString GetDBPath() const;

    // Null while there is no connection, and for groups of requests that this program doesn't have.
    template<class Interface>
    [[nodiscard]] Interface* Get() const
    {
        return static_cast<Interface*>(Find(typeid(Interface)));
    }
    [[nodiscard]] CDBInterfaceBase* Find(std::type_index interface) const;

    [[nodiscard]] CDBConnectionCore& Core() { return *m_core; }

private:
    void CreateInterfaces();

    std::unique_ptr<CDBConnectionCore> m_core;
    std::unordered_map<std::type_index, std::unique_ptr<CDBInterfaceBase>> m_interfaces; // use m_core
};
