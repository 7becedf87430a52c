#include "Common/PImage/Filters/Colour/CColorCube.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CColorCube::CColorCube()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CColorCube::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CColorCubeParams>(params);
    if (!wanted.m_pCube)
        return {};
    return MapColours(*source, params, [pCube = wanted.m_pCube, isDeep = source->Is16BitPerChannel()](Rgb colour) {
        colour = isDeep ? colour : EachChannel(colour, [](int value) { return value * 257; });
        uint16_t values[] = {uint16_t(colour.red), uint16_t(colour.green), uint16_t(colour.blue)};
        pCube->Transform(values, values);
        colour = {values[0], values[1], values[2]};
        return isDeep ? colour : EachChannel(colour, [](int value) { return (value + 128) / 257; });
    });
}

} // namespace orv
