// CTransform: moves, turns, scales and shears a picture onto a new one.
#pragma once

#include "Common/Base/Values.h"
#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Pixels/CSampler.h"

#include <QTransform>

namespace orv {

struct CTransformParams : CFilterParamsOf<CTransformParams> {
    // From the source to the result; both count from the top left corner of their top left pixel. One that can't be
    // inverted is refused.
    QTransform m_matrix;
    QSize m_outputSize{0, 0}; // empty: that of the source
    Interpolation m_interpolation = Interpolation::Bilinear;
    ColorRef m_fillColor{};
    bool m_transparentFill = true;
    bool m_goesOnBeyondEdges = false; // as it is there; without, what lies outside is filled

    FieldList Fields() override
    {
        return {Unstored(m_matrix), Unstored(m_outputSize), Unstored(m_interpolation), Unstored(m_fillColor),
            Unstored(m_transparentFill), Unstored(m_goesOnBeyondEdges)};
    }
};

class CTransform : public CImageFilter {
public:
    CTransform();
    [[nodiscard]] int GetNameID() const override { return 8157; }
    [[nodiscard]] QSize GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const override;

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
