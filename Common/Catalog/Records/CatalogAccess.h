// How a connection uses a catalog.
#pragma once

#include <cstdint>

enum class CatalogAccess : int32_t {
    Shared = 0,
    ReadOnly = 1,
    Exclusive = 2,              // the catalog to itself; changes of the fields and maintenance need it
    ExclusiveWithoutTables = 3, // no table is opened or checked
};

// Tables that StartOptimization buffers and locks; at least one of the first three is needed.
namespace OptimizationGroup {
enum : uint32_t { Assets = 1, Folders = 2, Categories = 4, Collections = 8, WithoutLocks = 0x100 };
}
