#include "Common/PImage/Filters/Colour/CNegative.h"

#include "Common/PImage/Fill.h"
#include "Common/PImage/Private/FilterRows.h"

namespace orv {

CNegative::CNegative()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64, FormatGray1, FormatPalette1, FormatGray4, FormatPalette4,
        FormatGray8, FormatPalette8, FormatGray16})
{
}

CDIBPtr CNegative::Run(const CDIBPtr& source, const CFilterParams& params)
{
    if (source->GetPixelFormat() == FormatGray8 || source->GetPixelFormat() == FormatGray16) {
        const int bytes = source->GetWidth() * source->GetBytesPerPixel();
        return MakeRows(*source, params, [&](int y, uint8_t* to) {
            const uint8_t* from = source->GetScanLine(y);
            std::transform(from, from + bytes, to, [](uint8_t byte) { return uint8_t(~byte); });
        });
    }
    if (source->GetColorCount() > 0) {
        std::vector<ColorQuad> colours(source->GetColorTable(), source->GetColorTable() + source->GetColorCount());
        for (ColorQuad& colour : colours)
            colour = {uint8_t(~colour.blue), uint8_t(~colour.green), uint8_t(~colour.red), colour.reserved};
        const CDIBPtr result = CDIBFactory::GetInstance()->GetDIB(
            source->GetWidth(), source->GetHeight(), source->GetBitCount(), int(colours.size()), colours.data());
        return IP_CopyRect(source, source->GetRect(), result, {}) ? result : CDIBPtr();
    }
    return MapColours(*source, params, [most = MostOf(*source)](Rgb colour) {
        return Rgb{most - colour.red, most - colour.green, most - colour.blue};
    });
}

} // namespace orv
