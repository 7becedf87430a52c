// CheckCatalog: whether the tables of a catalog fit together.
//
// Each table is whole by itself, whatever ends a program. A request that changes several can be cut between two of
// them; what that leaves is known, does no harm and is no fault.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"

#include <QStringList>

#include <functional>

class CDBTableBase;
class CDBTableManager;

// A column with the ids of another table's rows.
struct TableReference {
    CDBTableBase* table;
    const char* column;
    CDBTableBase* target;
    bool mayBeLeftOver; // by a program that was ended
};
[[nodiscard]] std::vector<TableReference> ListReferences(const std::vector<CDBTableBase*>& openTables);

struct CatalogFindings {
    QStringList faults;
    QStringList leftovers;
};

// Reads everything: a million assets take a minute. `progress` gets the name of each table.
CatalogResult CheckCatalog(
    CDBTableManager& tables, CatalogFindings& found, const std::function<void(const std::string&)>& progress = {});
