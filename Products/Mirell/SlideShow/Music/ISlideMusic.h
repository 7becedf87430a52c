// ISlideMusic: something that a slide show plays: its music, a film, a picture's sound. The main program knows no more
// of the module that plays it.
#pragma once

#include <QImage>

#include <functional>
#include <string>
#include <vector>

class ISlideMusic {
public:
    virtual ~ISlideMusic() = default; // doesn't wait

    virtual void SetPlaying(bool on) = 0;
    virtual void SetMuted(bool muted) = 0;
};

struct SlideMusicOrder {
    std::vector<std::string>
        files; // as the disk names them; one after the other, those that can't be played are passed over
    bool repeats = false;
    float volume = 1;
    QSize box = {}; // frames are no larger

    // On the module's thread.
    std::function<void(const QImage&)> onFrame = {}; // empty: only sound is wanted
    std::function<void(bool wasPlayed)> onEnd = {};  // also when nothing of it can be seen or heard
};

// What the module gives.
using CreateSlideMusic = ISlideMusic*(const SlideMusicOrder& order);
