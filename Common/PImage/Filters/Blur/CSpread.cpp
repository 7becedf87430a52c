#include "Common/PImage/Filters/Blur/CSpread.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Private/Premultiplied.h"

namespace orv {

CSpread::CSpread()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CSpread::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CSpreadParams>(params);
    const auto range = [&](int spread) { return 1 + int(spread * source->GetDiagonal() * 0.0001); };
    const int across = range(wanted.m_horizontalSpread), up = range(wanted.m_verticalSpread);
    return MapPixels(*source, params, [&](int y) {
        return [&, y, dice = CDice(wanted.m_randomSeed, y)](int x, Rgb own) mutable {
            const auto moved = [&](int place, int sides, int count) {
                const int to = place + dice.Throw(sides) - sides / 2;
                return to >= 0 && to < count ? to : place;
            };
            const int column = moved(x, across, source->GetWidth()), row = moved(y, up, source->GetHeight());
            return AlphaAt(*source, column, row) > 0 ? ColourAt(*source, column, row) : own;
        };
    });
}

} // namespace orv
