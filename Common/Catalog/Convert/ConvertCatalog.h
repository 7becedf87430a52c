// ConvertCatalog: a catalog of an earlier version becomes one of this version, in another folder.
//
//     if (const OldFormat* format = FindOldFormat(folder))
//         CATALOG_TRY(ConvertCatalog(*format, folder, newFolder, progress, report));
//
// Everything keeps its id. What belongs to something that the old catalog doesn't have any more is left out alone.
#pragma once

#include "Common/Catalog/Convert/OldFormats.h"
#include "Common/Catalog/Records/CatalogResult.h"

#include <QStringList>

#include <functional>

struct ConversionReport {
    QStringList lostTables; // "Import.dbf": missing, or nobody can read them
    int64_t leftOut = 0;
};

// `progress` gets the part that is done, and ends the work with false (Cancelled). The old catalog is only read.
CatalogResult ConvertCatalog(const OldFormat& format, const QString& source, const QString& target,
    const std::function<bool(double part)>& progress, ConversionReport& report);
