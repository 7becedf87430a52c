// COilPaint: gives each pixel the colour of the tone that is most frequent around it, like strokes of a brush.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct COilPaintParams : CFilterParamsOf<COilPaintParams> {
    int m_brushWidth = 2; // to each side, in pixels of a small picture; in larger ones it grows with them
    int m_intensity = 20; // about so many tones are told apart
    int m_vibrance = 2;   // strengthens the leading channel of each colour

    [[nodiscard]] FieldList Fields() override
    {
        return {
            {"BrushWidth", m_brushWidth, 1, 100}, {"Intensity", m_intensity, 1, 255}, {"Vibrance", m_vibrance, 0, 100}};
    }
};

class COilPaint : public CImageFilter {
public:
    COilPaint();
    [[nodiscard]] int GetNameID() const override { return 8156; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
