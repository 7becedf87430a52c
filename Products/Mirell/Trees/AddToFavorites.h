// Folders become favourites. For files the person is asked which group of the favourites shall get links to them.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

class IBrowser;

void AddToFavorites(IBrowser& browser, const CDirRefTable& entries, std::function<void()> whenAdded);
