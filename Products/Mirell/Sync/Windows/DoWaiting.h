// Work of a dialog that the disk or the catalog has to do: the window shows progress when it takes a while.
#pragma once

#include "Products/Mirell/Sync/Jobs/SyncJobs.h"

class QWidget;

// False: it wasn't done, and the person knows why.
[[nodiscard]] bool DoWaiting(QWidget* owner, const std::function<SyncChange()>& work);
