// Strokes of one colour each, laid over each other by the hundred thousand.
//
// They are drawn from the topmost down, and only where nothing lies yet: most are never looked at.
#pragma once

#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/Rgb.h"
#include "Common/Threads/Parallel.h"

#include <functional>
#include <vector>

namespace orv {

// The shape of a stroke around its place, in columns and storage rows.
class CStamp {
public:
    explicit CStamp(std::vector<QPoint> points);

    struct Run {
        int first, end;
    };
    int lowest = 0;
    std::vector<std::vector<Run>> rows; // from the lowest on
    std::vector<QPoint> probes;         // a few of its points, which stand for all in the mean colour
};

struct StrokePattern {
    std::vector<CStamp> stamps;
    double chance = 0; // that a stroke begins at a pixel of the whole picture
    int seed = 0;
    double pixelScale = 1;   // a preview has the strokes of the whole picture, smaller
    bool isShuffled = false; // else each row of strokes lies on those below it
};

// Each stroke gets `paint` of the source's mean colour beneath it. For 24 bits and more. False when stopped.
[[nodiscard]] bool PaintStrokes(CDIB& canvas, const CDIB& source, const StrokePattern& pattern,
    const std::function<Rgb(Rgb)>& paint, const Progress& progress);

} // namespace orv
