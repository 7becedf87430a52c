// CPyramidNoiseRemoval: takes out noise scale by scale: weak detail is flattened, the rest smoothed without crossing
// edges.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

#include <array>

namespace orv {

struct NoiseLevelSettings {
    double blendStrength = 0;   // 0 to 1
    double coringThreshold = 0; // levels; weaker detail shrinks
    double medianWeight = 0;
    double rangeSigma = 0; // part of the full range within which neighbours count
    int diskRadius = 0, passes = 0;
    bool operator==(const NoiseLevelSettings&) const = default;
};

struct CPyramidNoiseRemovalParams : CFilterParamsOf<CPyramidNoiseRemovalParams> {
    double m_amount = 1; // below 0.75 the finest scales are taken to be gone already
    double m_lumaFactor = 1;
    double m_chromaFactor = 1;
    double m_lumaSmoothingFactor = 1;
    // The finest first.
    std::array<NoiseLevelSettings, 4> m_lumaLevels{
        {{0.8, 6, 0.5, 0.04, 2, 1}, {0.6, 3, 0, 0.02, 1, 1}, {0.5, 1.5}, {}}};
    std::array<NoiseLevelSettings, 4> m_chromaLevels{
        {{1, 8, 1, 0.06, 2, 1}, {1, 6, 0.5, 0.04, 2, 1}, {0.8, 3, 0, 0.02, 1, 1}, {0.5, 2}}};

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Amount", m_amount, 0, 4}, {"LumaFactor", m_lumaFactor, 0, 4}, {"ChromaFactor", m_chromaFactor, 0, 4},
            {"LumaSmoothingFactor", m_lumaSmoothingFactor, 0, 1}, Unstored(m_lumaLevels), Unstored(m_chromaLevels)};
    }
};

class CPyramidNoiseRemoval : public CImageFilter {
public:
    CPyramidNoiseRemoval();
    [[nodiscard]] int GetNameID() const override { return 8159; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
    [[nodiscard]] bool HandlesAlpha(const CFilterParams& /*params*/) const override { return false; }
};

} // namespace orv
