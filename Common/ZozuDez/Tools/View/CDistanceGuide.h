// CDistanceGuide: the arrow from an edge of the picture to a frame, with its length. A passing value, in the view's
// units: it draws itself, is hit, and says what dragging it means.
#pragma once

#include "Common/ZozuDez/Tools/View/PositioningPacket.h"

class QPainter;

namespace orv {

class CDistanceGuide {
public:
    enum class Part { None, ImageEnd, FrameEnd, Line };

    // `image`: what is in sight of the picture.
    CDistanceGuide(const PositioningPacket& packet, Qt::Orientation axis, const QRectF& image, const QRectF& frame);

    [[nodiscard]] bool IsShown() const; // it points from its edge into the picture
    [[nodiscard]] Part HitTest(QPointF point) const;
    [[nodiscard]] double DistanceTo(QPointF point) const; // from its line
    [[nodiscard]] CRectPositioningParam DraggedTo(Part part, QPointF point) const;

    void Draw(QPainter& painter, Part hot = Part::None) const;
    void DrawTargets(QPainter& painter, Part dragged) const; // where it can go

private:
    // It reckons as if it were level: this turns places either way.
    [[nodiscard]] QPointF Level(QPointF point) const { return m_isLevel ? point : point.transposed(); }
    [[nodiscard]] QLineF LineOf(const CRectPositioningParam& placement) const;
    void DrawLabel(QPainter& painter) const;

    bool m_isLevel;
    CRectPositioningParam m_placement;
    QRectF m_image, m_frame;
    int m_pixels;
    float m_fraction;
};

} // namespace orv
