// The folders of the catalog that hold pictures, films or sounds. For workers.
#pragma once

#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Catalog/Records/CollectionClass.h"

#include <functional>
#include <stop_token>

class CDatabaseAccess;
class CDataManager;

// False when it was cancelled, or the catalog didn't answer.
bool ReadMediaFolders(const CDatabaseAccess& database, bool withMissing, const std::function<bool()>& cancelled,
    CollectionClass<CDBFolderRec>& folders);

// Notes that the files are missing whose folders or archives were deleted while nobody looked; never those of a disk
// that is away. True: there were some.
bool MarkLostFolders(CDataManager& data, const std::stop_token& quit);
