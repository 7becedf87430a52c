// For pictures that lie on a photo disc or a drive that isn't there: asks for it by its name, and goes on by itself as
// soon as it is.
#pragma once

#include "Common/Catalog/Folders/COfflineFolder.h"

class QWidget;

// The picture to open: the same one, at once unless it is away, or where it lies now that its drive is back. None when
// the person gave up.
[[nodiscard]] DirEntryRefCountPtr AskForVolume(QWidget* owner, const DirEntryRefCountPtr& entry);
