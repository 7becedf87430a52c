// How a mask was drawn, by a gradient or by strokes, so that an action or a developed picture can draw it again.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QPointF>
#include <QSize>

#include <memory>
#include <optional>
#include <vector>

namespace orv {

class DrawingInstruction;

enum class SAKind { None = 0, Repair = 1, Brush = 2, LinearGradient = 3, RadialGradient = 4 };
enum class SATab { None = 0, Edit = 1, Tuning = 2, Detail = 3, Repair = 4 };

// A family of masks.
struct SAKey {
    SAKind kind = SAKind::None;
    SATab tab = SATab::None;

    [[nodiscard]] bool IsGradient() const { return kind == SAKind::LinearGradient || kind == SAKind::RadialGradient; }
    bool operator==(const SAKey&) const = default;
};

// In the gradient tool's own coordinates.
struct GradientCursorInfo {
    QPointF start, end;
    QPointF radialStart, radialEnd;
    bool invertRadial = false;
    int radialFeathering = 0, radialSquareness = 0;
    bool isRadial = false;

    bool operator==(const GradientCursorInfo&) const = default;
};

[[nodiscard]] CDIBPtr DrawGradient(const GradientCursorInfo& gradient, QSize size); // as a mask

// Shared as a constant: a change makes a new one, and whoever holds the old one keeps it.
class CSelectiveAdjustmentInstructions {
public:
    std::optional<GradientCursorInfo> gradient;
    std::vector<std::shared_ptr<const DrawingInstruction>> strokes; // after the gradient, if there are both
};

using SAInstructionsPtr = std::shared_ptr<const CSelectiveAdjustmentInstructions>;

} // namespace orv
