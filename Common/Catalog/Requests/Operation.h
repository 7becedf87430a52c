// Operation: makes a method of a catalog interface a request that anybody may make.
//
//     constexpr Operation<&CDBKeywordInterface::MergeKeywords> MergeKeywords{};      // the one line that declares it
//     ...
//     if (MergeKeywords(&database, source, target) == CatalogResult::Done)
//
// The arguments are those of the method, behind the catalog.
#pragma once

#include "Common/Catalog/Requests/CAssetDatabase.h"
#include "Common/Catalog/Requests/CProtocols.h"

#include <type_traits>
#include <utility>

template<auto Method>
struct Operation;

template<class Interface, class... Arguments, CatalogResult (Interface::*Method)(Arguments...)>
struct Operation<Method> {
    CatalogResult operator()(CAssetDatabase* database, std::type_identity_t<Arguments>... arguments) const
    {
        if (!database)
            return CatalogResult::NotSupported;
        return database->Protocol().Run(*database, {typeid(Interface), [&](CDBInterfaceBase& base) {
                                                        return (static_cast<Interface&>(base).*Method)(
                                                            std::forward<Arguments>(arguments)...);
                                                    }});
    }
};

// Several methods under one name.
template<class... Operations>
struct Overloads : Operations... {
    using Operations::operator()...;
};
