// The way back from an edited picture to the original that was kept of it, for every window.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

class IBrowser;

// Of those that have one. Asks, shows progress, tells of failures, and then tells all windows; answers the restored.
CDirRefTable RestoreOriginals(IBrowser& browser, const CDirRefTable& entries);
