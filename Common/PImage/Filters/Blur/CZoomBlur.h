// CZoomBlur: smears a picture along rays from a centre.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CZoomBlurParams : CFilterParamsOf<CZoomBlurParams> {
    int m_horizontalPos = 500; // of the centre, in thousandths from the left
    int m_verticalPos = 500;   // and from the bottom
    int m_intensity = 500;     // 1000 is a fifth of the diagonal
    bool m_zoomIn = true;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalPos", m_horizontalPos, 0, 1000}, {"VerticalPos", m_verticalPos, 0, 1000},
            {"Intensity", m_intensity, 0, 1000}, {"ZoomIn", m_zoomIn}};
    }
};

class CZoomBlur : public CImageFilter {
public:
    CZoomBlur();
    [[nodiscard]] int GetNameID() const override { return 8224; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
