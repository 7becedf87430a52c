// The catalogs that earlier versions have left: here, and on the disks of the system that was on this computer before.
#pragma once

#include <QStringList>

[[nodiscard]] QStringList FindOldCatalogs(); // their folders, newest version first; it may wait for a disk to wake up
