// COrton: a dreamy glow from a sharp and a blurred copy.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct COrtonParams : CFilterParamsOf<COrtonParams> {
    double m_blurring = 0.2; // tenths of the diagonal
    int m_contrast = 0;
    int m_brightness = 0;

    [[nodiscard]] FieldList Fields() override
    {
        return {
            {"Blurring", m_blurring, 0, 1}, {"Contrast", m_contrast, -100, 100}, {"Brightness", m_brightness, 0, 255}};
    }
};

class COrton : public CImageFilter {
public:
    COrton();
    [[nodiscard]] int GetNameID() const override { return 8197; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
