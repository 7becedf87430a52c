#pragma once

#include "Common/Catalog/Records/CatalogResult.h"

#include <QString>

struct CDBFolderRec;
class CDBFolderInterface;

// By where the catalog's disks were when it was last used, maybe on another machine. NotFound also for their tops.
CatalogResult FindFolderOfPath(CDBFolderInterface& folders, const QString& path, CDBFolderRec& folder);
