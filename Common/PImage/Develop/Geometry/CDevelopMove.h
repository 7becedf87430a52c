// CDevelopMove: where what is marked in a picture lies after it was developed in another way.
//
// Boxes are in parts of the picture and count from its top left corner. What was cut off has a place, too: outside of
// it. So it returns exactly when a later move uncovers it.
#pragma once

#include "Common/PImage/Develop/Geometry/CDevelopGeometryMapper.h"

#include <functional>

namespace orv {

class CDevelopMove {
public:
    CDevelopMove(const DevelopGeometry& before, const DevelopGeometry& now, QSize undeveloped); // upright

    [[nodiscard]] bool IsNone() const { return m_isNone; }
    [[nodiscard]] QSize GetSizeBefore() const { return m_before.GetOutputSize(); }
    [[nodiscard]] QSize GetSize() const { return m_now.GetOutputSize(); }
    [[nodiscard]] QRectF Map(const QRectF& box) const;

private:
    CDevelopGeometryMapper m_before, m_now;
    bool m_isNone;
};

// Of settings as text; an empty one moves nothing.
[[nodiscard]] DevelopGeometry ReadDevelopGeometry(const QString& settings);

// Where a box lies, in parts of the new picture, when `move` says where its pixels have gone. It stays upright, and
// about as large as it was.
[[nodiscard]] QRectF MoveBox(
    const QRectF& box, QSizeF before, QSizeF now, const std::function<QPointF(const QPointF&)>& move);

// Its middle counts.
[[nodiscard]] bool IsInPicture(const QRectF& box);

} // namespace orv
