// The numbers of a catalog, for those who look for the reason of a fault.
#pragma once

class CDataManager;

// Appends them to the log "dbReport.txt". False when the program log is off, or the catalog doesn't answer. It waits
// for the catalog.
bool WriteCatalogReport(CDataManager& dataManager);
