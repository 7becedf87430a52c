#include "Common/PImage/Filters/Distortion/CJiggle.h"

#include "Common/PImage/Filters/Nature/CTurbulenceField.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CJiggle::CJiggle()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CJiggle::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CJiggleParams>(params);
    CTurbulenceField field;
    if (!CSampler::Takes(*source)
        || !field.Make(source->GetSize(), WholeDiagonal(*source, wanted.m_referenceSize, wanted), wanted.m_octaves,
            wanted.m_baseFrequency, wanted.m_randomSeed, PartOf(params, 0, 0.3)))
        return {};
    const CSampler sampler(*source, {});
    const double reach = 8.0 * wanted.m_strength * wanted.m_pixelScale, right = source->GetWidth() - 1,
                 top = source->GetHeight() - 1;
    return MakeRows(*source, StepOf<ProgressOnly>(params, 0.3, 1), [&](int y, uint8_t* to) {
        const std::vector<float> clouds = field.Row(y);
        for (int x = 0; x <= right; ++x, to += source->GetBytesPerPixel()) {
            const double push = (clouds[size_t(x)] - CTurbulenceField::Mean) * reach; // to the right and down
            sampler.Sample({std::clamp(x + push, 0.0, right), std::clamp(y - push, 0.0, top)}, QPointF(x, y), to);
        }
    });
}

} // namespace orv
