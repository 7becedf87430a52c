// RepairCatalog: a catalog whose files were cut, emptied or lost goes on with what is whole.
//
// A copy of the tables comes first. Then what can't be read is made anew, and ids that lead nowhere are taken away:
// the next new row would get what belonged to a lost one. Pictures whose folders are lost wait as orphans, and take
// their records back when their folders are browsed.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"

#include <QStringList>

#include <cstdint>
#include <functional>
#include <vector>

class CDBConnectionCore;
class CDBTableBase;
namespace xbase {
class Data4;
}

struct TableDamage {
    QString file;          // "Asset.dbf"
    int64_t lostRows = -1; // -1: not known
};

struct CatalogRepairReport {
    std::vector<TableDamage> damage; // empty: there was none
    QString copyFolder;
    QString hopelessFile; // without it nothing else can be understood
};

// Tables with fewer bytes than their headers say. Reads only those. Ask before anybody opens them: the engine goes on
// with what is there, and then nothing tells any more.
[[nodiscard]] std::vector<TableDamage> FindCutTables(const QString& folder);

// Nobody may have the catalog open, and it must be of the current version.
CatalogResult RepairCatalog(const QString& folder, CatalogRepairReport& report);

// For other work on whole tables, by somebody who has the catalog to himself. `change` gets each live row that is there
// now, or the first `rows`, and says whether it wrote to it.
CatalogResult ChangeAllRows(CDBConnectionCore& core, CDBTableBase& table,
    const std::function<bool(xbase::Data4& row)>& change, uint32_t rows = 0);
[[nodiscard]] bool LeadsNowhere(xbase::Data4& row, const char* column, CDBTableBase& target);
// Takes away ids that lead nowhere, and rows that mean nothing without them. Folders and pictures have a home before.
CatalogResult DropLooseRows(CDBConnectionCore& core, int64_t& dropped);
