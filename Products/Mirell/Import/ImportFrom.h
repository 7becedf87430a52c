// Opens the import dialog for a card, a disc, a device or a folder.
#pragma once

#include "Products/Mirell/Import/KnownCard.h"

class IManageHost;

// False: nothing was begun. One import runs at a time; when there is one, the person sees its window instead.
// `findCard`: for one of several that were set for a card. Without it, the first of them counts.
bool ImportFrom(IManageHost& host, const ImportSource& source, const FindKnownCard& findCard = {});
