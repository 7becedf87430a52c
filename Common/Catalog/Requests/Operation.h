// Operation: makes a method of a catalog interface a request that anybody may make.
//
//     constexpr Operation<&CDBKeywordInterface::MergeKeywords> MergeKeywords{};      // the one line that declares it
//     ...
//     if (MergeKeywords(&database, source, target) == CatalogResult::Done)
//
// The arguments are those of the method, behind the catalog. Who can't wait posts the request:
//
//     GetKeywordTree.Post(service, database, [](CatalogResult result, int64_t, CDBKeywordTree& tree) { ... }, id, {});
#pragma once

#include "Common/Catalog/Requests/CAssetDatabase.h"
#include "Common/Catalog/Requests/CProtocols.h"
#include "Common/Catalog/Requests/CAsyncDatabaseRequestManager.h"

#include <type_traits>
#include <utility>
#include <memory>
#include <tuple>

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

    // Runs with copies of the arguments. `done` gets the answer and these copies, on a thread of the service.
    template<class Done>
    void Post(CAsyncDatabaseRequestManager& service, CAssetDatabase database, Done done,
        std::remove_cvref_t<Arguments>... arguments) const
    {
        auto copies = std::make_shared<std::tuple<std::remove_cvref_t<Arguments>...>>(std::move(arguments)...);
        service.Post([database = std::move(database), done = std::move(done), copies]() mutable {
            std::apply([&](auto&... each) { done(Operation()(&database, each...), each...); }, *copies);
        });
    }
};

// Several methods under one name.
template<class... Operations>
struct Overloads : Operations... {
    using Operations::operator()...;
};
