// Asks the catalog or the file: not on the window's thread.
#pragma once

#include "Common/Metadata/ShotInfo.h"

class IDirEntry;

[[nodiscard]] ShotInfo GetShotInfo(const IDirEntry& entry);
