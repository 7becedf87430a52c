// For pictures of photo discs: asks for the disc by its name and goes on by itself as soon as it is in a drive.
#pragma once

#include "Common/Catalog/Folders/COfflineFolder.h"

class QWidget;

// False when the person gave up. True at once for all other files.
[[nodiscard]] bool AskForDisc(QWidget* owner, const DirEntryRefCountPtr& entry);
