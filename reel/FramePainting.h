// What is drawn in a frame: its theme around the picture, and the way from one picture to the next.
#pragma once

#include "reel/FrameSettings.h"
#include "reel/FrameThemes.h"

class QPainter;

// The part of the window that shows the picture.
[[nodiscard]] QRect GetContentRect(const STYLERES& theme, QSize window);
// Where a picture of this size lies in it: all of it is seen.
[[nodiscard]] QRect FitPictureRect(QSize picture, const QRect& content);

// Corners, edges and the ground behind the picture, in pixels of the screen.
[[nodiscard]] QImage DrawDecoration(const STYLERES& theme, QSize window, qreal pixelRatio);

struct FramePictures {
    QImage before, now;
    FrameTransition transition = FrameTransition::None;
    double step = 0; // -40 to 40: the one from before goes, then the new one comes
    static constexpr int LastStep = 40;
};
void DrawPictures(QPainter& painter, const STYLERES& theme, const QRect& content, const FramePictures& pictures);
