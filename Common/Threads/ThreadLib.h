// ThreadLib: the program's worker threads, each with an id, a name and a priority.
//
// A thread is created first and runs after Resume, so that its creator can name it and put its quit token
// into a store (see CThreadStore::Start, which does all of that). Nobody can kill a thread: ask it to stop,
// then Wait. All functions may be called from any thread.
#pragma once

#include <QString>

#include <chrono>
#include <cstdint>
#include <functional>

namespace orv {

using ThreadId = uint32_t; // 0 = none; an id is never used twice while the program runs

enum class ThreadPriority { Lowest, BelowNormal, Normal, AboveNormal, Highest };

namespace ThreadLib {

// An exception that leaves `body` is logged with the thread's name and ends the thread.
[[nodiscard]] ThreadId Create(std::function<void()> body, const QString& name = {});

// False when the thread already runs, is unknown, or the system refuses another one; the last forgets it.
bool Resume(ThreadId thread);

bool SetName(ThreadId thread, const QString& name);

// False for an unknown thread. Without special rights Linux lowers a thread but doesn't raise it again:
// levels above what the thread had are a wish.
bool SetPriority(ThreadId thread, ThreadPriority priority);

// Created or running.
[[nodiscard]] bool Exists(ThreadId thread);

// True when the thread has ended (or never was); false when the time is up.
[[nodiscard]] bool Wait(ThreadId thread, std::chrono::milliseconds timeout);
void Wait(ThreadId thread);

// Of the calling thread, also when ThreadLib didn't create it.
[[nodiscard]] ThreadId GetCurrentId();
} // namespace ThreadLib

} // namespace orv
