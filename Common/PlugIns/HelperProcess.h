// Helper processes: programs of ours that lie beside the running one and do what may crash or hang.
#pragma once

#include "Common/PlugIns/Worker/CPacket.h"

#include <initializer_list>
#include <utility>

namespace orv {

enum class HelperErrors : uint8_t { AreShown, AreDropped }; // what its libraries write to the terminal

// A program without a path lies beside the running one. It is born with these open files, each under the number that it
// expects, from 3 on without a gap. 0: it can't be started.
[[nodiscard]] pid_t StartHelper(const char* program, std::initializer_list<std::pair<int, int>> filesAndNumbers,
    const char* argument = nullptr, HelperErrors errors = HelperErrors::AreShown);

// Kills without waiting: one that reads from a dead network drive doesn't die before that answers.
void KillHelper(pid_t pid);
void BuryHelper(pid_t pid); // it ends by itself

} // namespace orv
