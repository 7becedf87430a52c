#include "Common/PImage/Filters/Nature/CTurbulence.h"

#include "Common/PImage/Filters/Nature/CTurbulenceField.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CTurbulence::CTurbulence()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CTurbulence::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CTurbulenceParams>(params);
    CTurbulenceField field;
    if (!field.Make(source->GetSize(), WholeDiagonal(*source, wanted.m_referenceSize, wanted), wanted.m_octaves,
            wanted.m_baseFrequency, wanted.m_randomSeed, PartOf(params, 0, 0.7)))
        return {};
    return MapPixels(*source, StepOf<ProgressOnly>(params, 0.7, 1), [&](int y) {
        return [most = MostOf(*source), clouds = field.Row(y)](int x, Rgb) {
            const int grey = Saturate(clouds[size_t(x)] * float(most), most);
            return Rgb{grey, grey, grey};
        };
    });
}

} // namespace orv
