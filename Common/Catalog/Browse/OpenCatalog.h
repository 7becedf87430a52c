// Opens a catalog for the first time in a program: makes a new one, mends a damaged one, and says what happened.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"

#include <QString>

class CDatabaseAccess;

struct CatalogOpening {
    CatalogResult result = CatalogResult::Done;
    bool isNew = false;
    QString message; // for the person: why it isn't open, else what was lost. Mostly empty
};

// One program at a time. May take long.
[[nodiscard]] CatalogOpening OpenCatalog(const CDatabaseAccess& database);
