// LeftThreads: those that nobody can wait for, since a disk that no longer answers holds them.
//
// Such a thread may go on at any moment, and then uses what the program takes down. So once there is one, the process
// ends where `main` returns at the latest, and takes nothing down any more.
#pragma once

#include <memory>

namespace orv {

void LeaveThread(std::shared_ptr<void> used = {}); // `used` stays for ever

[[nodiscard]] bool IsAnyThreadLeft();
[[noreturn]] void EndAtOnce(int status); // when everything has been saved

} // namespace orv
