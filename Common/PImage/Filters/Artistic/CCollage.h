// CCollage: a heap of instant prints, each showing what lies beneath it.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CCollageParams : CFilterParamsOf<CCollageParams> {
    int m_numPhotos = 50;
    int m_photoSize = 50;
    int m_spread = 50; // kept for actions only
    int m_quality = 2; // 2: smooth edges
    int m_randomSeed = 1;
    ColorQuad m_bgColor;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"NumPhotos", m_numPhotos, 0, 1000}, {"PhotoSize", m_photoSize, 0, 150}, {"Spread", m_spread},
            {"Quality", m_quality, 0, 2}, {"RandomSeed", m_randomSeed}, {"BGColor", m_bgColor}};
    }
};

class CCollage : public CImageFilter {
public:
    CCollage();
    [[nodiscard]] int GetNameID() const override { return 8199; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
