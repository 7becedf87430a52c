// What settings held before can be read in their file until something else takes its place there.
#pragma once

namespace orv {

void WipeOldSettings(); // the user's. Waits for the disk, and for other programs that write

} // namespace orv
