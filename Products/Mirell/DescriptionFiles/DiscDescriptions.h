// What a description file on a photo disc says of a picture goes along when that is copied from there.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Catalog/Folders/IDirEntry.h"

// Nothing for other copies, and for one that has a caption. Reads files: on a worker.
void TakeDescriptionFromDisc(const IDirEntry& source, const DirEntryRefCountPtr& copy);
