// The tools that say where a local adjustment acts. They tell its strokes, in parts of the undeveloped picture.
#pragma once

#include "Common/PImage/Develop/Settings/CSelectiveAdjustmentGroup.h"
#include "Common/ThemeLib/Controls/CMirellSpinControlAndSlider.h"
#include "Common/ZozuDez/View/CEditViewTool.h"

namespace orv {

class CDevelopPreview;

// The wheel over the picture sets a brush's size, with Shift its soft edge.
class CBrushWheel {
public:
    using Row = CMirellSpinControlAndSlider;
    bool Turn(const ToolMouse& mouse, int delta, const Row& size, const Row& feathering); // false: it isn't the brush's

private:
    int m_rest = 0; // of a notch
};

// The adjustment that is being worked on.
class IMaskTarget {
public:
    struct Brush {
        double size, feathering, flow; // 0 to 100
        int mode;                      // of CAirbrushInstructions: what it keeps to
        double sensitivity;            // 1 to 100
    };
    [[nodiscard]] virtual const SelectiveAdjustmentEntry& GetEntry() const = 0;
    [[nodiscard]] virtual Brush GetBrush() const = 0;
    virtual void SetStrokes(const QStringList& strokes) = 0; // while the hand moves
    virtual void EndStroke() = 0;
    virtual bool TurnWheel(const ToolMouse& mouse, int delta) = 0; // while it is a brush

protected:
    ~IMaskTarget() = default;
};

[[nodiscard]] std::unique_ptr<CEditViewTool> MakeMaskTool(MaskKind kind, CDevelopPreview& preview, IMaskTarget& target);

// In pixels, for a size of 0 to 100.
[[nodiscard]] double GetBrushDiameter(double size, QSize picture);

} // namespace orv
