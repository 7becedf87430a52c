// What changed in a catalog, for everybody in this process who shows it.
//
// The tables report; the request layer is the one receiver. Reports come from the thread that made the change, with no
// lock held. A burst of changes between StartOptimization and EndOptimization is one report.
#pragma once

#include <QString>

#include <cstdint>
#include <functional>

namespace CatalogChange {
enum Bits : uint32_t {
    CreationDates = 1, // these four: assets with new dates of a kind
    ModificationDates = 2,
    CatalogDates = 4,
    ExifDates = 8,
    Dates = 15,
    Categories = 16,
    CategoryLinks = 32,
    Keywords = 64,
    KeywordLinks = 128,
    Collections = 256,
    CollectionLinks = 512,
    CollectionRules = 1024,
    Everything = 4095,
};
}

using CatalogChangeHandler = std::function<void(const QString& catalogFolder, uint32_t changes)>;

// Set once, before the first catalog is opened; an empty one ends the reports.
void SetCatalogChangeHandler(CatalogChangeHandler handler);
void ReportCatalogChange(const QString& catalogFolder, uint32_t changes);
