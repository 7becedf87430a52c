// AnchorPositioningParams: where a rectangle lies relative to a picture's edges, so that it finds its place on others.
#pragma once

#include "Common/PImage/Filters/FilterField.h"

namespace orv {

struct AnchorPositioningParams {
    enum class Point {
        Unanchored = -1,
        TopLeft,
        TopCentre,
        TopRight,
        MiddleLeft,
        Centre,
        MiddleRight,
        BottomLeft,
        BottomCentre,
        BottomRight
    };
    enum class Edge { Top, Bottom, Left, Right, Centre };
    enum class Measure { Pixels, Percent };

    QRect m_rect;
    Point m_anchorPoint = Point::Unanchored;
    int m_originalImageWidth = 0, m_originalImageHeight = 0; // of the picture that it was placed on
    // Across and down: from an edge of the picture to an edge of the rectangle.
    Edge m_imageEdgeH = Edge::Left, m_rectEdgeH = Edge::Left, m_imageEdgeV = Edge::Top, m_rectEdgeV = Edge::Top;
    Measure m_measureModeH = Measure::Pixels, m_measureModeV = Measure::Pixels;
    int m_pixelsH = -1, m_pixelsV = -1;
    float m_percentH = -1, m_percentV = -1;
    bool m_active = false;
    double m_aspectRatio = -1, m_heightPercentage = -1;

    [[nodiscard]] FieldList Fields();
    bool operator==(const AnchorPositioningParams&) const = default;
};

} // namespace orv
