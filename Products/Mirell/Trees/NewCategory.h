// A new category for pictures: asks for its name and place, makes it and gives it to them.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

class IBrowser;

void GiveNewCategory(IBrowser& browser, const CDirRefTable& entries);
