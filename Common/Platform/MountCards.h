// Cards, sticks and discs that are in their readers, and that no desktop has mounted yet.
#pragma once

namespace orv {

// Mounts them through the system's disk service, and answers how many. Where there is none, nothing happens. Waits.
int MountCards();

} // namespace orv
