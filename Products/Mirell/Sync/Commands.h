// The commands that keep folders in step.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"
#include "Products/Mirell/Chrome/Help.h"

// clang-format off
ORV_COMMAND(2542, NewFolderSync, "Keep a folder in step with a copy of it elsewhere, now or at set times\nNew synchronisation…")
ORV_COMMAND(2543, ManageFolderSyncs, "Change, rename, schedule or delete folder synchronisations\nFolder synchronisations…")
ORV_COMMAND(2863, ManageDeviceSyncs, "How pictures are taken from the cards and drives that this catalog knows\nCards and drives…")
// clang-format on

namespace Topic {
inline constexpr int FolderSync = 14000, DeviceSync = 14550, DeviceSyncSettings = 13260;
}
