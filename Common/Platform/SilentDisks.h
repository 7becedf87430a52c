// SilentDisks: a share whose server is gone holds whoever asks it, perhaps for ever, and nothing can free that thread.
//
// So a worker that may have to stop waits here before it asks a disk. All functions may be called from any thread.
#pragma once

#include <QString>

#include <functional>
#include <stop_token>
#include <vector>

namespace orv {

struct Volume;

// True once the disk with this path answers, be it that there is no such file; false when `stop` was sooner.
[[nodiscard]] bool WaitForDisk(const QString& path, const std::stop_token& stop);

// False when it takes more than a moment: for what others needn't wait for.
[[nodiscard]] bool AnswersSoon(const QString& path);

// The other way round, for whoever asks about a place again and again: that costs nothing while an answer is fresh, or
// still to come.
[[nodiscard]] bool IsSilent(const QString& path);
[[nodiscard]] bool IsSilentMount(const QString& folder); // asks only where a disk is mounted: for all in a list
[[nodiscard]] bool IsAnyDiskSilent();                    // of those that are mounted

// For a worker that can do without the disk, but gives it seconds to wake up. True, too, when `stop` was sooner.
[[nodiscard]] bool StaysSilent(const QString& path, const std::stop_token& stop = {});
[[nodiscard]] std::vector<Volume> GetAnsweringVolumes(); // of those that are mounted
// Before that, when the work's result would lack what is only slow: a server may just be waking up. It takes 20 seconds
// at most. False: stopped.
[[nodiscard]] bool AwaitVolumes(const std::function<bool()>& goesOn);

} // namespace orv
