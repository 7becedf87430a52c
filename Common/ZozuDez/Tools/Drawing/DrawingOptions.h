// DrawingOptions: the settings of a drawing tool. Each kind of tool uses some of them, and remembers its own.
#pragma once

#include "Common/PImage/Drawing/BrushKind.h"
#include "Common/ZozuDez/View/EditTools.h"

namespace orv {

struct DrawingOptions {
    static constexpr int s_notSmart = 4;

    int Opacity = 100; // percent
    int BlendMode = 0;
    int NibWidth = 10;   // pixels; also of outlines
    int Feathering = 17; // of a brush: percent of three widths

    // Brushes
    orv::BrushKind BrushKind = orv::BrushKind::None;
    int Pressure = 100; // percent, of all but paint and eraser
    int Spacing = 25;   // percent of the width
    bool UseAutoSpacing = true;
    int Amount = 0;                           // of the effect
    int ToneRange = 1;                        // shadows, midtones, highlights
    int DodgeValue = 0, SaturationValue = 0;  // the reach into other tones; not 0: vibrance
    int SharpenValue2 = 4, SharpenValue3 = 0; // radius and threshold
    int SmartType = s_notSmart;               // or a WandMode
    int SmartSensitivity = 50;
    int SelectionStrength = 100; // percent

    // Shapes, gradients and fills
    bool Fill = true;
    int CornerRoundness = 0; // percent; also a radial gradient's squareness
    int ArrowMode = 0;       // a head at the start (1), at the end (2), or both
    int LineStyle = 0;
    int ToolMode = 0;              // 1: the gradient is radial
    int RealFeatheringRadius = 15; // of a radial gradient, in percent
    int Threshold = 20;
    bool Connected = true;
    int WandType = 3; // a WandMode

    bool operator==(const DrawingOptions&) const = default;
    [[nodiscard]] int GetFeatheringRadius() const { return NibWidth * Feathering * 3 / 100; } // pixels
};

// The width is stored as a part of the largest one, and so suits the next picture too.
void LoadDrawingToolSettings(DrawingOptions& options, EditToolId tool, int maxNibWidth);
void SaveDrawingToolSettings(const DrawingOptions& options, EditToolId tool, int maxNibWidth);

} // namespace orv
