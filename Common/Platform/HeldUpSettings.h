// CSettingsToKeep: a CRegistryTransaction for settings that nobody would miss at once, such as a layout.
//
// While other programs keep the settings' file locked, or the disk is full, they wait for the next chance; until then,
// reads answer what the file says. What a person is told of at once, when it can't be written, stands under a
// CRegistryTransaction. The outermost of both decides.
#pragma once

#include <chrono>

namespace orv {

class CSettingsToKeep {
public:
    CSettingsToKeep();
    ~CSettingsToKeep();
    CSettingsToKeep(const CSettingsToKeep&) = delete;
    CSettingsToKeep& operator=(const CSettingsToKeep&) = delete;
};

// False: nothing that changes in this run is kept, as the settings' file can't be written.
[[nodiscard]] bool AreSettingsKept();

// At a program's end: waits for who keeps the file locked. False: some settings are lost.
[[nodiscard]] bool WriteHeldUpSettings(std::chrono::milliseconds patience);

} // namespace orv
