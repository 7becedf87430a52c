// FlashStage: a movie of slides while it is made: its pictures, and how one gives way to the next.
#pragma once

#include "Products/Mirell/CreationWizards/Swf/FMovie.h"

enum class FlashTransition { Cut, Fade, Slide, Iris, Stretch, Doors };

struct FlashPicture {
    int jpeg = 0, shape = 0; // characters
    QSize size;
};

struct FlashStage {
    FMovie& movie;
    QSize size;
    QColor background;
    int framesPerSecond = 30;
    bool stretches = false; // pictures fill the stage, whatever their proportions

    [[nodiscard]] FlashPicture Define(const QString& jpeg, uint64_t length, QSize pictureSize) const;
    // In the middle, never enlarged unless it stretches; moved by so many pixels, and squeezed from both sides.
    [[nodiscard]] FMatrix GetPlace(const FlashPicture& picture, int dx = 0, int dy = 0, double width = 1) const;
    [[nodiscard]] int DefineCover(int width, int height) const; // in the colour of the background
};

// Shows the picture, then changes it into the next one. Leaves nothing on the stage. Whole seconds.
void AddSlide(const FlashStage& stage, FlashTransition transition, int showSeconds, int changeSeconds,
    const FlashPicture& from, const FlashPicture& to);

// In the lower right corner. They need the variables "prev" and "next".
enum class FlashButtons { None, ByHand, All };
void AddButtons(const FlashStage& stage, FlashButtons buttons);
