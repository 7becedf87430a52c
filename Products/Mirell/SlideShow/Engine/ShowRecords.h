// What a show that runs by itself knows of its settings and its slides, as the blocks of its package tell it.
//
//     "Global Properties"   the settings
//     "song.mp3.wma"        music, when there is some
//     SlideRecord           a JPEG file, and then what is heard with it:
//     "Audio"               1: something
//     "AudioData"           1: what follows; 0: what was heard before goes on
//     "note.wav_3_0.wma"
#pragma once

#include "Products/Mirell/SlideShow/Engine/SlideShowSettings.h"

#include <optional>

namespace ShowBlock {
inline constexpr char Settings[] = "Global Properties";
inline constexpr char Audio[] = "Audio";
inline constexpr char AudioData[] = "AudioData";
// Names end with a zero byte, which counts.
[[nodiscard]] inline QByteArray Name(const QByteArray& text)
{
    return text + '\0';
}
} // namespace ShowBlock

// Where the music of a show comes from and how long it goes on. People choose all but the first one.
enum class ShowMusic { None, InFull, CutToShow, SlidesFitMusic, Repeated };

struct ShowProperties {
    SlideShowSettings settings; // without times, transitions and files
    ShowMusic music = ShowMusic::None;

    [[nodiscard]] QByteArray ToBytes() const;
    [[nodiscard]] static std::optional<ShowProperties> FromBytes(const QByteArray& bytes);
};

struct SlideRecord {
    static constexpr int NoTransition = -1, AnyTransition = -2;

    int transition = NoTransition; // an index of SlideTransitionNames
    QString transitionName;
    int slideMs = 0, transitionMs = 0;
    QString header, footer, caption; // as they are shown

    [[nodiscard]] QByteArray ToBytes() const;
    [[nodiscard]] static std::optional<SlideRecord> FromBytes(const QByteArray& bytes);
};

// Those that it may be; one of them is drawn.
[[nodiscard]] std::vector<SlideTransition> GetTransitionsOf(int stored);
