// What this machine is, for logs, crash reports and the choice of how much work to do at once.
#pragma once

#include <QString>

#include <cstdint>

namespace orv {

struct MachineFacts {
    QString system; // "Debian GNU/Linux 12 (bookworm), 6.1.0"
    QString processor;
    int processorCount = 1;                   // that this program may use
    uint64_t memoryTotal = 0, memoryFree = 0; // bytes
};

[[nodiscard]] MachineFacts GetMachineFacts();
[[nodiscard]] int GetProcessorCount();
[[nodiscard]] uint64_t GetOwnMemoryUse(); // bytes of real memory that this program takes

} // namespace orv
