// CDevelopMove: where what is marked in a picture lies after it was developed in another way.
//
// Boxes are in parts of the picture and count from its top left corner. What was cut off has a place, too: outside of
// it. So it returns exactly when a later move uncovers it.
#pragma once

#include "Common/PImage/Develop/Geometry/CDevelopGeometryMapper.h"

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

// Its middle counts.
[[nodiscard]] bool IsInPicture(const QRectF& box);

} // namespace orv
