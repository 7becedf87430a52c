// ISlideMusic: the music of a slide show, or one of its films. The main program knows no more of the module that plays
// it.
#pragma once

#include <QImage>
#include <QStringList>

#include <functional>

class ISlideMusic {
public:
    virtual ~ISlideMusic() = default;

    virtual void Play() = 0; // one file after the other, round after round
    virtual void Pause() = 0;
    virtual void SetMuted(bool muted) = 0;
};

struct SlideFilmEvents { // on the film's thread
    std::function<void(const QImage&)> onFrame;
    std::function<void()> onEnd; // also when it can't be played
};

// What the module gives.
using CreateSlideMusic = ISlideMusic*(const QStringList& files);
using CreateSlideFilm = ISlideMusic*(const QString& file, const SlideFilmEvents& events);
