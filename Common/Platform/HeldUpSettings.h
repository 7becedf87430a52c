// What can't be written into the settings' file waits for the next chance: other programs keep it locked, or the disk
// is full. Until then, this program reads the new values already; lists of names answer what the file says. Only a
// CRegistryTransaction whose Commit() fails is given up, as its caller tells the person, or sends a message that would
// come too late.
#pragma once

#include <chrono>

namespace orv {

// False: nothing that changes in this run is kept, as the settings' file can't be written.
[[nodiscard]] bool AreSettingsKept();

// Why the last write failed: others keep the settings' file locked, which ends, unlike a full disk.
[[nodiscard]] bool AreSettingsLocked();

// At a program's end: waits for who keeps the file locked. False: some settings are lost.
[[nodiscard]] bool WriteHeldUpSettings(std::chrono::milliseconds patience);

} // namespace orv
