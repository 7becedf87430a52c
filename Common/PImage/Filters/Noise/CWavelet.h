// CWavelet: smooths the brightness where its detail doesn't stand out from what is around, at several scales.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CWaveletParams : CFilterParamsOf<CWaveletParams> {
    int m_levels = 1;
    int m_threshold = 0; // tenths of a level

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Levels", m_levels, 0, 8}, {"Threshold", m_threshold, 0, 1000}};
    }
};

class CWavelet : public CImageFilter {
public:
    CWavelet();
    [[nodiscard]] int GetNameID() const override { return 8245; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
