// CTiltShift: makes a scene look like a model: colourful, and sharp in one band only.
#pragma once

#include "Common/PImage/Filters/Blur/CLensBlur.h"
#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

enum class TiltShiftBlur { Soft = 0, Lens = 1 };

struct CTiltShiftParams : CFilterParamsOf<CTiltShiftParams> {
    TiltShiftBlur m_blurType = TiltShiftBlur::Soft;
    int m_blur = 50; // pixels
    int m_saturation = 20;
    // Parts of the width and the height, from the bottom left. The picture is sharp between the second and the third.
    QPointF m_startGradient{0.5, 0.1};
    QPointF m_stopGradient{0.5, 0.4};
    QPointF m_restartGradient{0.5, 0.6};
    QPointF m_restartBlur{0.5, 0.9};
    CLensBlurParams m_lensBlur;

    [[nodiscard]] FieldList Fields() override
    {
        return FieldList{{"blurType", m_blurType, 0, 1}, {"Blur", m_blur, 0, 10000},
                   {"Saturation", m_saturation, 0, 100}, {"StartGradient", m_startGradient, -100, 100},
                   {"StopGradient", m_stopGradient, -100, 100}, {"RestartGradient", m_restartGradient, -100, 100},
                   {"RestartBlur", m_restartBlur, -100, 100}}
        + m_lensBlur.Fields();
    }
};

class CTiltShift : public CImageFilter {
public:
    CTiltShift();
    [[nodiscard]] int GetNameID() const override { return 8205; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

// Pages and actions keep the blur in percent of a tenth of the diagonal.
[[nodiscard]] int TiltShiftBlurInPixels(int percent, QSize wholePicture);

} // namespace orv
