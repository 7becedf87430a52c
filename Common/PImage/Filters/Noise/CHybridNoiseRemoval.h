// CHybridNoiseRemoval: takes out noise and keeps lines, by medians along four directions at four distances.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CHybridNoiseRemovalParams : CFilterParamsOf<CHybridNoiseRemovalParams> {
    int m_maxRadius = 9; // pixels
    // A pixel changes only by less than a multiple of these; 0.01 is one level of 255.
    double m_lumaThreshold = 0.05, m_chromaThreshold = 0.1;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"MaxRadius", m_maxRadius, 0, 100}, {"LumaThreshold", m_lumaThreshold, 0, 10},
            {"ChromaThreshold", m_chromaThreshold, 0, 10}};
    }
};

class CHybridNoiseRemoval : public CImageFilter {
public:
    CHybridNoiseRemoval();
    [[nodiscard]] int GetNameID() const override { return 8154; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
    [[nodiscard]] bool HandlesAlpha(const CFilterParams& /*params*/) const override { return false; }
};

} // namespace orv
