#include "Common/PImage/Colour/ReduceColours.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/AdaptiveQuantizer.h"
#include "Common/PImage/Colour/ColorCubeQuantizer.h"
#include "Common/PImage/Convert.h"

#include <algorithm>
#include <vector>

namespace orv {

namespace {

CDIBPtr MakeSameSize(const CDIB& source, int bits, const std::vector<ColorQuad>& palette = {})
{
    const CDIBPtr result = CDIBFactory::GetInstance()->GetDIB(
        source.GetWidth(), source.GetHeight(), bits, int(palette.size()), palette.empty() ? nullptr : palette.data());
    if (result)
        result->SetResolution(source.GetHeader().xPelsPerMeter, source.GetHeader().yPelsPerMeter);
    return result;
}

// Calls map(from, to, line, storage row) from the top row to the bottom one: what is left over at one row goes into
// the next, so they can't run side by side.
template<typename Map>
CDIBPtr MapRows(const CDIB& source, const CDIBPtr& result, const Progress& progress, const Map& map)
{
    if (result.IsEmpty())
        return {};
    const int height = source.GetHeight();
    for (int line = 0; line < height; ++line) {
        const int y = height - 1 - line;
        map(source.GetScanLine(y), result->GetScanLine(y), line, y);
        if (progress && line % 64 == 0 && !progress(line, height))
            return {};
    }
    return result;
}

} // namespace

ReducedPicture ReduceColours(const CDIBPtr& source, int colourCount, const Progress& progress)
{
    const bool hasAlpha = source && source->HasAlpha() && !IP_IsOpaque(source);
    const CDIBPtr alpha = hasAlpha ? IP_ConvertPixelFormat(source, FormatBGRA32) : CDIBPtr();
    const CDIBPtr pixels = IP_ConvertPixelFormat(hasAlpha ? IP_FlattenAlphaOnWhite(source) : source, FormatBGR24);
    if (pixels.IsEmpty())
        return {};
    const int width = pixels->GetWidth();

    AdaptiveQuantizer quantizer(width);
    for (int y = 0; y < pixels->GetHeight(); ++y)
        quantizer.CountColours(pixels->GetScanLine(y));
    quantizer.SelectColours(colourCount - hasAlpha);

    ReducedPicture result;
    std::vector<ColorQuad> palette = quantizer.GetPalette();
    if (hasAlpha)
        result.transparent = int(palette.size());
    palette.resize(256);
    std::vector<uint8_t> unseen(hasAlpha ? size_t(width) : 0);
    result.dib = MapRows(*pixels, MakeSameSize(*pixels, 8, palette), progress,
        [&](const uint8_t* from, uint8_t* to, int /*line*/, int y) {
            for (size_t x = 0; x < unseen.size(); ++x) {
                unseen[x] = alpha->GetScanLine(y)[4 * x + 3] < 128;
                if (unseen[x])
                    to[x] = uint8_t(result.transparent);
            }
            quantizer.MapRow(from, to, hasAlpha ? unseen.data() : nullptr);
        });
    return result;
}

CDIBPtr IP_ReduceColors(const CDIBPtr& source, ColourReduction method, int bits, int colours,
    std::span<const ColorQuad> palette, const Progress& progress)
{
    const bool toPalette = bits == 8 && colours >= 2 && colours <= 256;
    const bool to555 = bits == 16 && colours == 0 && palette.empty();
    const CDIBPtr pixels = toPalette || to555 ? IP_ConvertPixelFormat(source, FormatBGR24) : CDIBPtr();
    if (pixels.IsEmpty())
        return {};
    const int width = pixels->GetWidth();

    if (to555)
        return MapRows(
            *pixels, MakeSameSize(*pixels, 16), progress, [&](const uint8_t* from, uint8_t* to, int line, int /*y*/) {
                MapRowTo555(from, reinterpret_cast<uint16_t*>(to), width, line, method == ColourReduction::Ordered);
            });

    // Too few colours make no cube.
    if (method == ColourReduction::Adapted || !palette.empty() || colours < 8) {
        AdaptiveQuantizer quantizer(width);
        if (palette.empty()) {
            for (int y = 0; y < pixels->GetHeight(); ++y)
                quantizer.CountColours(pixels->GetScanLine(y));
            quantizer.SelectColours(colours);
        } else
            quantizer.SetPalette(palette.first(std::min(palette.size(), size_t(colours))));
        return MapRows(*pixels, MakeSameSize(*pixels, 8, quantizer.GetPalette()), progress,
            [&](const uint8_t* from, uint8_t* to, int /*line*/, int /*y*/) { quantizer.MapRow(from, to); });
    }
    const auto dithering = method == ColourReduction::Nearest ? Dithering::None
        : method == ColourReduction::Ordered                  ? Dithering::Ordered
                                                              : Dithering::ErrorDiffusion;
    ColorCubeQuantizer quantizer(colours, dithering, width);
    return MapRows(*pixels, MakeSameSize(*pixels, 8, quantizer.GetPalette()), progress,
        [&](const uint8_t* from, uint8_t* to, int line, int /*y*/) { quantizer.MapRow(from, to, line); });
}

} // namespace orv
