// GenerateCatalog: a catalog like that of somebody who has taken pictures for twenty years.
//
// One asset in fifty stands for a folder. Each has about three keywords of 5,000; some keywords are on thousands.
// The same numbers give the same catalog.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"

#include <QString>

CatalogResult GenerateCatalog(const QString& folder, int assetCount);
