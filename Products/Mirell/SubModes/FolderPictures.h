// The other pictures of a folder, for windows that were opened with one of them.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

class CDataManager;

// In the order of their names. On a worker; empty when the token asked to stop.
[[nodiscard]] CDirRefTable ListFolderPictures(
    CDataManager& dataManager, const QString& folder, const std::stop_token& quit = {});
