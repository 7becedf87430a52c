// CPerspectiveCorrection: carries the corners of a picture to four points, as if it were seen from elsewhere.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Pixels/CSampler.h"

#include <QPolygon>
#include <QTransform>

#include <span>

namespace orv {

struct CPerspectiveCorrectionParams : CFilterParamsOf<CPerspectiveCorrectionParams> {
    QPolygon m_quadrilateral;        // where the corners go, clockwise from the top left; counted from there too
    bool m_useOriginalColor = false; // what would come from outside the picture stays; else it gets m_color
    bool m_useTransparentBg = false; // and is see-through
    bool m_antialiasBorder = false;  // the picture fades into it (bicubic only)
    ColorQuad m_color;
    Interpolation m_quality = Interpolation::Bicubic;
    QRect m_rect;       // the frame whose size those points refer to
    QSize m_outputSize; // empty: that of the source
    // For a piece of a large picture: the source lies at m_sourceFrame in it, the result at m_outputRect.
    bool m_useOutputRect = false;
    QRect m_sourceFrame, m_outputRect;
    bool m_noQuadValidation = false;        // else points whose sides cross or bend inwards change nothing
    bool m_revertToNearestNeighbor = false; // beside see-through pixels

    [[nodiscard]] FieldList Fields() override
    {
        return {{"PerspectiveQuadrilateral", m_quadrilateral, -1e7, 1e7}, {"UseOriginalColor", m_useOriginalColor},
            {"UseTransparentBg", m_useTransparentBg}, {"AntialiasBorder", m_antialiasBorder}, {"Color", m_color},
            {"Rect", m_rect}, {"quality", m_quality, 0, 2}, {"NoQuadValidation", m_noQuadValidation},
            {"RevertToNearestNeighborInterpolationIfAlphaIsZero", m_revertToNearestNeighbor}, Unstored(m_outputSize),
            Unstored(m_useOutputRect), Unstored(m_sourceFrame), Unstored(m_outputRect)};
    }
};

class CPerspectiveCorrection : public CImageFilter {
public:
    CPerspectiveCorrection();
    [[nodiscard]] int GetNameID() const override { return 8157; }
    [[nodiscard]] QSize GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const override;
    // Where the points of a whole picture of this size go.
    [[nodiscard]] static QTransform GetMove(const CPerspectiveCorrectionParams& params, QSize size);

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

// Points of a picture of this size to their places in the corrected one, and back; all counted from the top left.
// Corners that enclose nothing move nothing.
void MapPointsToQuad(QSize size, const QPolygonF& corners, std::span<QPointF> points);
void MapPointsFromQuad(QSize size, const QPolygonF& corners, std::span<QPointF> points);

} // namespace orv
