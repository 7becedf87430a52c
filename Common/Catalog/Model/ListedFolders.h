#pragma once

#include "Common/Catalog/Model/CGroupTable.h"

// The folders of a listing, without a look at its pictures: quick enough for a window, even among a million.
[[nodiscard]] CDirRefTable FindFolders(const CGroupTable& listing);
