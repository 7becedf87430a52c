// How one slide gives way to the next.
#pragma once

#include "Common/Utils/ResourceLibrary.h"

#include <QSize>

class QColor;
class QImage;
class QPainter;

enum class SlideTransition {
    None,
    Fade,
    Blinds,
    Pixelate,
    Slide,
    Stretch,
    FlipUpDown,
    FlipLeftRight,
    Spin,
    Cube,
    Doors, // from here on those that only movies have: our shows play them as previews
    Iris,
    Squeeze
};

// In the order in which people choose from them.
struct SlideTransitionName {
    int text;
    SlideTransition transition;
};
inline constexpr SlideTransitionName SlideTransitionNames[] = {
    {orv::TextId(32040, "Cube"), SlideTransition::Cube},
    {orv::TextId(32032, "Fade"), SlideTransition::Fade},
    {orv::TextId(32039, "Flip left and right"), SlideTransition::FlipLeftRight},
    {orv::TextId(32038, "Flip up and down"), SlideTransition::FlipUpDown},
    {orv::TextId(32033, "Pixelate"), SlideTransition::Pixelate},
    {orv::TextId(32034, "Slide"), SlideTransition::Slide},
    {orv::TextId(32037, "Spin"), SlideTransition::Spin},
    {orv::TextId(32035, "Stretch"), SlideTransition::Stretch},
    {orv::TextId(32031, "Blinds"), SlideTransition::Blinds},
};

// Both pictures are as large as the screen. Progress goes from 0, where only the old one is seen, to 1. The background
// shows around pictures that turn.
void DrawSlideTransition(QPainter& painter, SlideTransition transition, const QImage& from, const QImage& to,
    double progress, const QColor& background);
