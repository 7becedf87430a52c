// ISlideMusic: the music of a slide show. The main program knows no more of the module that plays it.
#pragma once

#include <QStringList>

class ISlideMusic {
public:
    virtual ~ISlideMusic() = default;

    virtual void Play() = 0; // one file after the other, round after round
    virtual void Pause() = 0;
    virtual void SetMuted(bool muted) = 0;
};

// What the module gives.
using CreateSlideMusic = ISlideMusic*(const QStringList& files);
