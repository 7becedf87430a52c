#include "Common/PImage/Develop/Raw/Demosaic.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Develop/Private/MosaicTile.h"
#include "Common/PImage/Develop/Raw/RAWRenderSettings.h"

namespace orv {

namespace {

constexpr int Period = Mosaic::s_period;

CDIBPtr NewDemosaiced(QSize size)
{
    const CDIBPtr picture = CDIBFactory::GetInstance()->GetDIB(size.width(), size.height(), 64);
    if (picture)
        picture->AddFlags(DevelopFlagDemosaiced);
    return picture;
}

uint16_t* RowOf(CDIB& picture, int fromTop)
{
    return reinterpret_cast<uint16_t*>(picture.GetScanLine(picture.GetHeight() - 1 - fromTop));
}

// Beyond its edges the mosaic goes on with pixels of the same colours.
int Within(int place, int count, bool mirrors)
{
    if (mirrors)
        place = place >= count ? 2 * count - 2 - place : std::abs(place);
    while (place < 0)
        place += Period;
    while (place >= count)
        place -= Period;
    return place;
}

void Fill(MosaicTile& tile, const Mosaic& mosaic, QPoint corner, const std::array<float, 3>& scales)
{
    const bool mirrors = mosaic.IsBayer();
    std::array<int, MosaicTile::s_width> columns;
    for (int x = 0; x < MosaicTile::s_width; ++x)
        columns[size_t(x)] = Within(corner.x() + x, mosaic.values->GetWidth(), mirrors);
    float* to = tile.samples;
    for (int y = 0; y < MosaicTile::s_height; ++y) {
        const uint16_t* from = mosaic.Row(Within(corner.y() + y, mosaic.values->GetHeight(), mirrors));
        std::array<float, Period> ofRow;
        std::ranges::transform(
            mosaic.pattern[size_t(y % Period)], ofRow.begin(), [&](uint8_t colour) { return scales[colour]; });
        for (size_t x = 0; x < columns.size(); x += Period)
            for (size_t i = 0; i < Period; ++i)
                *to++ = float(from[columns[x + i]]) * ofRow[i];
    }
}

void Empty(MosaicTile& tile, int margin, const std::array<float, 3>& scales, CDIB& picture, const QRect& area)
{
    const float toRed = 1 / scales[0], toGreen = 1 / scales[1], toBlue = 1 / scales[2];
    const auto whole = [](float value) { return uint16_t(int(std::clamp(value + 0.5F, 0.0F, 65535.0F))); };
    for (int y = 0; y < area.height(); ++y) {
        const int first = (y + margin) * MosaicTile::s_width + margin;
        const float *green = tile.green.data() + first, *lessRed = tile.lessRed.data() + first,
                    *lessBlue = tile.lessBlue.data() + first;
        uint16_t* __restrict to = RowOf(picture, area.top() + y) + 4 * area.left();
        for (int x = 0, count = area.width(); x < count; ++x) {
            to[4 * x] = whole((green[x] - lessRed[x]) * toRed);
            to[4 * x + 1] = whole(green[x] * toGreen);
            to[4 * x + 2] = whole((green[x] - lessBlue[x]) * toBlue);
            to[4 * x + 3] = 0xFFFF;
        }
    }
}

} // namespace

bool Mosaic::IsBayer() const
{
    for (size_t y = 0; y < Period; ++y)
        for (size_t x = 0; x < Period; ++x)
            if (pattern[y][x] != pattern[y % 2][x % 2])
                return false;
    return true;
}

const uint16_t* Mosaic::Row(int fromTop) const
{
    return RowOf(*values, fromTop);
}

CDIBPtr Demosaic(
    const Mosaic& mosaic, const std::array<double, 4>& balance, DemosaicQuality quality, const Progress& progress)
{
    const CDIBPtr picture = NewDemosaiced(mosaic.values->GetSize());
    if (!picture)
        return {};
    std::array<float, 3> scales;
    for (size_t c = 0; c < 3; ++c)
        scales[c] = float(balance[c] / std::max({balance[0], balance[1], balance[2]}) / 65535);

    const bool isBayer = mosaic.IsBayer();
    const int margin = isBayer ? MosaicTile::s_bayerMargin : MosaicTile::s_xTransMargin;
    const QSize step(MosaicTile::s_width - 2 * margin, MosaicTile::s_height - 2 * margin);
    const auto rowsOfTiles = [&](int first, int end) {
        MosaicTile tile;
        for (size_t i = 0; i < MosaicTile::s_count; ++i)
            tile.colours.at(i) = mosaic.pattern[i / MosaicTile::s_width % Period][i % Period];
        for (int top = first * step.height(); top < end * step.height(); top += step.height())
            for (int left = 0; left < picture->GetWidth(); left += step.width()) {
                Fill(tile, mosaic, {left - margin, top - margin}, scales);
                isBayer ? InterpolateBayer(tile, quality) : InterpolateXTrans(tile);
                Empty(tile, margin, scales, *picture, QRect({left, top}, step) & picture->GetRect());
            }
    };
    try {
        const int rows = (picture->GetHeight() + step.height() - 1) / step.height();
        return ParallelRows(rows, 1, rowsOfTiles, progress) ? picture : CDIBPtr();
    } catch (const std::bad_alloc&) {
        return {};
    }
}

CDIBPtr AverageMosaic(const Mosaic& mosaic, int cells)
{
    const QSize size = mosaic.values->GetSize();
    const int side = std::min({std::clamp(cells, 1, 64) * mosaic.GetCellSize(), size.width(), size.height()});
    const CDIBPtr picture = NewDemosaiced({size.width() / side, size.height() / side});
    if (!picture)
        return {};
    const auto width = size_t(picture->GetWidth());
    const auto rows = [&](int first, int end) {
        struct Sum {
            uint32_t values, count;
        };
        std::vector<std::array<Sum, 3>> sums(width);
        for (int row = first; row < end; ++row) {
            std::ranges::fill(sums, std::array<Sum, 3>{});
            for (int y = row * side; y < (row + 1) * side; ++y) {
                const uint16_t* from = mosaic.Row(y);
                const auto& colours = mosaic.pattern[size_t(y % Period)];
                size_t phase = 0;
                for (auto& pixel : sums)
                    for (int i = 0; i < side; ++i, phase = phase + 1 == Period ? 0 : phase + 1) {
                        pixel[colours[phase]].values += *from++;
                        ++pixel[colours[phase]].count;
                    }
            }
            uint16_t* to = RowOf(*picture, row);
            for (const auto& pixel : sums) {
                for (const Sum& sum : pixel)
                    *to++ = uint16_t((sum.values + sum.count / 2) / std::max(sum.count, 1U));
                *to++ = 0xFFFF;
            }
        }
    };
    return ParallelRows(picture->GetHeight(), 8, rows) ? picture : CDIBPtr();
}

} // namespace orv
