// Opens the import dialog for a card, a disc, a device or a folder.
#pragma once

#include "Products/Mirell/Devices/ImportSource.h"

class IManageHost;

// False: nothing was begun. One import runs at a time; when there is one, the person sees its window instead.
bool ImportFrom(IManageHost& host, const ImportSource& source);
