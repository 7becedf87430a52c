#include "Common/PImage/Private/ConvertToPalette.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/ReduceColours.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Pixels/RowFormats.h"

#include <cstring>

namespace orv {

namespace {

std::vector<ColorQuad> GreyRamp(int levels)
{
    std::vector<ColorQuad> ramp;
    for (int i = 0; i < levels; ++i) {
        const auto value = uint8_t(i * 255 / (levels - 1));
        ramp.push_back({value, value, value, 0});
    }
    return ramp;
}

// The same colour numbers with more or fewer bits each. They must fit.
CDIBPtr ChangeIndexBits(const CDIBPtr& source, int bits)
{
    const int colours = std::min(source->GetColorCount(), 1 << bits);
    const CDIBPtr result = CDIBFactory::GetInstance()->GetDIB(
        source->GetWidth(), source->GetHeight(), bits, colours, source->GetColorTable());
    if (result.IsEmpty())
        return {};
    result->SetResolution(source->GetHeader().xPelsPerMeter, source->GetHeader().yPelsPerMeter);
    const int width = source->GetWidth();
    std::vector<uint8_t> indexes;
    indexes.resize(size_t(width));
    for (int y = 0; y < source->GetHeight(); ++y) {
        if (source->GetBitCount() == 8)
            std::memcpy(indexes.data(), source->GetScanLine(y), indexes.size());
        else
            UnpackIndexes(source->GetScanLine(y), indexes.data(), width, source->GetBitCount());
        if (bits == 8)
            std::memcpy(result->GetScanLine(y), indexes.data(), indexes.size());
        else
            PackIndexes(indexes.data(), result->GetScanLine(y), width, bits);
    }
    return result;
}

} // namespace

CDIBPtr ConvertToPalette(
    const CDIBPtr& source, PixelFormat target, std::span<const ColorQuad> palette, const Progress& progress)
{
    const int bits = target & 15;
    const bool grey = target < FormatPalette1;
    // Two colours of a palette's choice would make most pictures unreadable; black and white doesn't.
    const std::vector<ColorQuad> greys = grey || bits == 1 ? GreyRamp(1 << bits) : std::vector<ColorQuad>();
    const bool toGreys = palette.empty() && !greys.empty();
    if (toGreys)
        palette = greys;
    if (palette.empty() && source->GetBitCount() <= bits)
        return ChangeIndexBits(source, bits);

    const CDIBPtr reduced = IP_ReduceColors(toGreys ? IP_ConvertPixelFormat(source, FormatGray8) : source,
        ColourReduction::Adapted, 8, 1 << bits, palette, progress);
    return reduced.IsEmpty() || bits == 8 ? reduced : ChangeIndexBits(reduced, bits);
}

} // namespace orv
