// The areas that a shape covers, in the picture's pixels.
#pragma once

#include <QPainterPath>

#include <vector>

namespace orv {

class CShapeInstructions;

struct ShapeOutlines {
    std::vector<QPainterPath> covered; // they may overlap
    QPainterPath filled;               // the part of them that has the fill's colour

    [[nodiscard]] QRectF GetBounds() const;
};

[[nodiscard]] ShapeOutlines MakeShapeOutlines(const CShapeInstructions& shape, QSize picture);

} // namespace orv
