// CMedian: gives each pixel the middle value of itself and its neighbours.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

enum class MedianShape { Square = 0, Cross = 1, Diagonals = 2 };

struct CMedianParams : CFilterParamsOf<CMedianParams> {
    MedianShape m_filterShape = MedianShape::Square;

    [[nodiscard]] FieldList Fields() override { return {{"FilterShape", m_filterShape, 0, 2}}; }
};

class CMedian : public CImageFilter {
public:
    CMedian();
    [[nodiscard]] int GetNameID() const override { return 8155; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
