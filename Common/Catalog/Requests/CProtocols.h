// CProtocols: runs the requests on one kind of catalog. CLocalProtocols: on those that this program opens itself.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"

#include <functional>
#include <typeindex>

class CAssetDatabase;
class CDBInterfaceBase;

// One request, bound to its arguments.
struct Call {
    std::type_index type; // of the connection's interface that answers it
    std::function<CatalogResult(CDBInterfaceBase&)> run;
};

class CProtocols {
public:
    virtual ~CProtocols() = default;
    virtual CatalogResult Run(CAssetDatabase&, const Call&) { return CatalogResult::NotSupported; }
};

// Any thread. The request runs on the calling thread, over a connection of the pool.
class CLocalProtocols : public CProtocols {
public:
    static CLocalProtocols& Get();
    CatalogResult Run(CAssetDatabase& database, const Call& call) override;
};
