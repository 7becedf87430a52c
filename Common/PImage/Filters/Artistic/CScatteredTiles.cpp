#include "Common/PImage/Filters/Artistic/CScatteredTiles.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CScatteredTiles::CScatteredTiles()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CScatteredTiles::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CScatteredTilesParams>(params);
    const auto side = [&](int amount) { return std::max(amount * 0.0001 * source->GetDiagonal(), 1.0); };
    const double width = side(wanted.m_horizontalWidth),
                 height = wanted.m_square ? width : side(wanted.m_verticalWidth);
    const double reach = wanted.m_scatterAmount * 0.00015 * source->GetDiagonal();
    const Rgb gap = ToRgb(wanted.m_bgColor, MostOf(*source));
    return MapPixels(*source, params, [&](int y) {
        std::vector<Rgb> row(size_t(source->GetWidth()), gap);
        for (int tileRow = std::max(int((y - reach) / height) - 1, 0);
             tileRow * height <= std::min(y + reach + 1, source->GetHeight() - 1.0); ++tileRow) {
            CDice dice(std::max(wanted.m_randomSeed, 1), tileRow);
            const int bottom = int(tileRow * height), top = int((tileRow + 1) * height) - 1;
            for (int tile = 0; tile * width < source->GetWidth(); ++tile) {
                const int push = int(dice.Between(-reach, reach)), from = y - push, left = int(tile * width),
                          right = int((tile + 1) * width) - 1;
                if (from < bottom || from > top || from >= source->GetHeight())
                    continue;
                for (int x = std::max(left, -push); x <= std::min(right, source->GetWidth() - 1 - std::max(push, 0));
                     ++x)
                    row[size_t(x + push)]
                        = x == left || x == right || from == bottom || from == top ? gap : ColourAt(*source, x, from);
            }
        }
        return [row = std::move(row)](int x, Rgb) { return row[size_t(x)]; };
    });
}

} // namespace orv
