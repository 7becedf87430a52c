// The music and the sounds of a show that runs by itself: WMA files, made by a helper process of what people chose.
// For workers.
#pragma once

#include <QStringList>

#include <functional>
#include <vector>

inline constexpr int SoundBytesPerSecond = 16000; // of what is made

// In milliseconds, one for each file; -1: it can't be played.
[[nodiscard]] std::vector<int> GetSoundDurations(const QStringList& files);

struct SoundMix {
    QStringList files; // one after the other
    int endMs = -1;    // it is cut there
    bool fades = false;
};
// False when it can't be done, or `progress` (from 0 to 1) has stopped it; nothing is left of the file then.
[[nodiscard]] bool MixSounds(const SoundMix& mix, const QString& target, const std::function<bool(double)>& progress);
