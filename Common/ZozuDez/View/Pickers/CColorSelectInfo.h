// What the tools that pick colours share: reading one under the pointer, and showing it there with its values.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QColor>
#include <QPointF>
#include <QRect>

#include <optional>

class QPainter;

namespace orv {

class CEditDIBView;

enum class SampleFormat { Bits8 = 3, Bits16 = 4 };

// Of 8 bits: the average of 3 x 3 pixels; of 16: a weighted one of 7 x 7. Invalid outside of the picture.
// QColor::rgba64() has all bits.
[[nodiscard]] QColor SampleColour(const CDIBPtr& image, QPoint pixel, SampleFormat format, bool isSinglePixel);

struct ColourSampler {
    bool samplesBackground = true; // the bottom layer; else the selected one
    SampleFormat format = SampleFormat::Bits8;
    CDIBPtr source; // in the place of either; it may be reduced

    // From 200 % on the single pixel.
    [[nodiscard]] QColor At(const CEditDIBView& view, QPointF imagePoint) const;
};

// A swatch and three numbers beside the pointer. Its tool paints it.
class CColorSelectInfo {
public:
    void SetColor(CEditDIBView* view, const QColor& colour); // invalid: it is hidden
    void MoveTo(CEditDIBView* view, QPointF pointer);
    void Clear(CEditDIBView* view) { SetColor(view, {}); }
    [[nodiscard]] bool HasColor() const { return m_colour.isValid(); }
    void Draw(QPainter& painter, const CEditDIBView& view) const;

private:
    [[nodiscard]] QRect PlaceIn(const CEditDIBView& view) const;
    void Invalidate(CEditDIBView* view) const;

    QColor m_colour;
    QPointF m_pointer;
};

} // namespace orv
