// CResample: gives a picture another size. Every resize of the program ends here, or in CRowReducer when speed counts.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

// Numbers as stored settings hold them.
enum ResampleAlgorithm : int {
    IPR_BOX = 0,
    IPR_TRIANGLE = 1,
    IPR_BICUBIC = 2,
    IPR_BELL = 3,
    IPR_BSPLINE = 4,
    IPR_LANCZOS = 5, // also stands in for any other number
    IPR_MITCHELL = 6,
    IPR_SORVANE = 7,   // keeps edges crisp when enlarging
    IPR_SELECTION = 8, // the nearest pixel, for masks; other pictures as Lanczos
    IPR_HIQH_QUALITY_CUBIC_ON_GPU = 9,
};

struct CResampleParams : CFilterParamsOf<CResampleParams> {
    QSize m_size;
    int m_method = IPR_LANCZOS;
    float m_sharpness = 1;     // 0 to 1.5, for IPR_SORVANE
    bool m_protectSkin = true; // likewise: less change where the picture has the colour of skin

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_size), Unstored(m_method), Unstored(m_sharpness), Unstored(m_protectSkin)};
    }
};

class CResample : public CImageFilter {
public:
    CResample();
    [[nodiscard]] int GetNameID() const override { return 8162; }
    [[nodiscard]] QSize GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const override;

    [[nodiscard]] bool SupportsFormat(PixelFormat format, const CFilterParams& params) const override;

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
