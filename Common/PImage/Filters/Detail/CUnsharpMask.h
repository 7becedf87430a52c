// CUnsharpMask: sharpens the brightness of fine detail and leaves strong edges without a halo. Colours stay.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CUnsharpMaskParams : CFilterParamsOf<CUnsharpMaskParams> {
    int m_amount = 200;              // percent
    float m_radius = 4;              // pixels
    int m_threshold = 0;             // smaller differences are raised less
    int m_detail = 50;               // how large a difference is still raised
    bool m_useNoCache = false;       // kept for actions only
    int m_maskAmount = 0;            // how much it keeps to edges
    bool m_copyAlphaChannel = false; // likewise: the alpha always stays
    bool m_showMask = false;         // shows where it sharpens
    CDIBPtr m_pLocalAmount;          // 16-bit grey of the source's size: an amount for each pixel, in place of m_amount

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Amount", m_amount, 0, 1000}, {"Radius", m_radius, 0, 3000}, {"Threshold", m_threshold, 0, 255},
            {"Detail", m_detail, 0, 100}, {"UseNoCache", m_useNoCache}, {"MaskAmount", m_maskAmount, 0, 100},
            {"CopyAlphaChannel", m_copyAlphaChannel}, Unstored(m_showMask), Unstored(m_pLocalAmount)};
    }
};

class CUnsharpMask : public CImageFilter {
public:
    CUnsharpMask();
    [[nodiscard]] int GetNameID() const override { return 8231; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
    [[nodiscard]] bool HandlesAlpha(const CFilterParams& /*params*/) const override { return false; }
};

} // namespace orv
