#include "Common/PImage/Filters/Artistic/CWeave.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

// One column or row of the pattern.
struct Thread {
    bool isStrip, isOdd;      // not in a gap; of every other band
    std::array<int, 2> shade; // of a strip that runs across it and dives under the even, or the odd bands
};

std::vector<Thread> MakeThreads(int count, double strip, double gap, double scale, int most)
{
    const double period = strip + gap, reach = std::floor(strip / 2);
    std::vector<Thread> threads;
    for (int i = 0; i < count; ++i) {
        const double place = i / scale;
        const int band = int(place / period);
        Thread& thread = threads.emplace_back(Thread{place - band * period < strip, band % 2 == 1, {}});
        for (int odd = 0; odd < 2; ++odd) {
            const int before = band - (band + odd) % 2;
            const double behind = before >= 0 ? place - before * period - strip : reach,
                         ahead = (before + 2) * period < count / scale ? (before + 2) * period - place : reach;
            const double distance = std::max(std::min(behind, ahead), 0.0);
            thread.shade[size_t(odd)]
                = distance < reach ? -int(204 * std::pow(0.3, 4 * distance / reach)) * (most / 255) : 0;
        }
    }
    return threads;
}

} // namespace

CWeave::CWeave()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CWeave::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CWeaveParams>(params);
    const int most = MostOf(*source),
              strip
        = int(std::min(source->GetWidth(), source->GetHeight()) / wanted.m_pixelScale * wanted.m_stripWidth * 0.001);
    const int gap = std::max((int(wanted.m_gapWidth * 0.004 * strip) + 1) / 2 * 2, 2);
    const auto columns = MakeThreads(source->GetWidth(), strip, gap, wanted.m_pixelScale, most),
               rows = MakeThreads(source->GetHeight(), strip, gap, wanted.m_pixelScale, most);
    return MapPixels(*source, params, [&](int y) {
        return [&, row = rows[size_t(y)]](int x, Rgb colour) {
            const Thread& column = columns[size_t(x)];
            if (!row.isStrip && !column.isStrip)
                return ToRgb(wanted.m_bgColor, most);
            const bool showsUpright = column.isStrip && (!row.isStrip || row.isOdd == column.isOdd);
            return Lighter(colour, showsUpright ? row.shade[!column.isOdd] : column.shade[row.isOdd], most);
        };
    });
}

} // namespace orv
