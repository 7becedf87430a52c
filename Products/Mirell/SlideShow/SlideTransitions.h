// How one slide gives way to the next.
#pragma once

#include <QSize>

class QColor;
class QImage;
class QPainter;

enum class SlideTransition { None, Fade, Blinds, Pixelate, Slide, Stretch, FlipUpDown, FlipLeftRight, Spin, Cube };

// In the order in which people choose from them.
struct SlideTransitionName {
    int text;
    SlideTransition transition;
};
inline constexpr SlideTransitionName SlideTransitionNames[] = {
    {32040, SlideTransition::Cube},
    {32032, SlideTransition::Fade},
    {32039, SlideTransition::FlipLeftRight},
    {32038, SlideTransition::FlipUpDown},
    {32033, SlideTransition::Pixelate},
    {32034, SlideTransition::Slide},
    {32037, SlideTransition::Spin},
    {32035, SlideTransition::Stretch},
    {32031, SlideTransition::Blinds},
};

// Both pictures are as large as the screen. Progress goes from 0, where only the old one is seen, to 1. The background
// shows around pictures that turn.
void DrawSlideTransition(QPainter& painter, SlideTransition transition, const QImage& from, const QImage& to,
    double progress, const QColor& background);
