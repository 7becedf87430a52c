// WAV files: uncompressed ones of 8 and 16 bits, and the two kinds of ADPCM that cameras and dictation devices write.
#pragma once

#include "Common/Base/Result.h"
#include "Products/Mirell/AudioNotes/CSoundClip.h"

#include <QByteArray>
#include <QString>

enum class WaveFault { Damaged = -1, OtherFormat = -2 }; // as the error's code; else it is the system's

struct WaveFile {
    CSoundClip clip;
    bool isCut = false; // it ends earlier than it says
};
[[nodiscard]] orv::Result<WaveFile> ReadWaveFile(const QString& path);
[[nodiscard]] orv::Result<WaveFile> ReadWave(const QByteArray& file);

[[nodiscard]] QByteArray MakeWave(const CSoundClip& clip);
