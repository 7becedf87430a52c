// The three loops that most filters are: a new picture row by row, colour by colour, or place by place.
//
// All run on all cores, and answer empty when stopped, without memory and for formats that they don't know.
#pragma once

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/Rgb.h"
#include "Common/PImage/Filters/CFilterParams.h"
#include "Common/PImage/Pixels/CSampler.h"
#include "Common/PImage/Private/SampleRows.h"

#include <algorithm>

namespace orv {

// The value of a full channel.
[[nodiscard]] inline int MostOf(const CDIB& dib)
{
    return dib.Is16BitPerChannel() ? 65535 : 255;
}

// `makeRow(y, to)` fills a storage row of a picture in the source's format.
template<typename MakeRow>
[[nodiscard]] CDIBPtr MakeRows(const CDIB& source, QSize size, const CFilterParams& params, const MakeRow& makeRow)
{
    const CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(source, size.width(), size.height());
    const auto rows = [&](int first, int end) {
        for (int y = first; y < end; ++y)
            makeRow(y, result->GetScanLine(y));
    };
    return result && ParallelRows(size.height(), 16, rows, params.ProgressFunction()) ? result : CDIBPtr();
}

template<typename MakeRow>
[[nodiscard]] CDIBPtr MakeRows(const CDIB& source, const CFilterParams& params, const MakeRow& makeRow)
{
    return MakeRows(source, source.GetSize(), params, makeRow);
}

// `forRow(y)` gives a function that takes a column and its Rgb, and gives the new Rgb. Alpha stays.
template<typename ForRow>
[[nodiscard]] CDIBPtr MapPixels(const CDIB& source, const CFilterParams& params, const ForRow& forRow)
{
    if (source.GetBitCount() < 24)
        return {};
    const int width = source.GetWidth(), channels = source.GetChannelCount();
    return WithSamples(source, [&]<typename Sample>(Sample) {
        return MakeRows(source, params, [&](int y, uint8_t* row) {
            const Sample* from = RowOf<Sample>(source, y);
            auto* to = reinterpret_cast<Sample*>(row);
            auto change = forRow(y);
            for (int x = 0; x < width; ++x, from += channels, to += channels) {
                StoreRgb(change(x, LoadRgb(from)), to);
                if (channels == 4)
                    to[3] = from[3];
            }
        });
    });
}

// For changes that don't depend on the place.
template<typename Change>
[[nodiscard]] CDIBPtr MapColours(const CDIB& source, const CFilterParams& params, const Change& change)
{
    return MapPixels(source, params, [&](int) { return [&](int, Rgb colour) { return change(colour); }; });
}

// `whence` tells for a place in the result where in the source it comes from.
template<typename Whence>
[[nodiscard]] CDIBPtr WarpPicture(
    const CSampler& sampler, QSize size, const CFilterParams& params, const Whence& whence)
{
    const CDIB& source = sampler.GetSource();
    if (!CSampler::Takes(source))
        return {};
    return MakeRows(source, size, params, [&](int y, uint8_t* to) {
        for (int x = 0; x < size.width(); ++x, to += source.GetBytesPerPixel())
            sampler.Sample(whence(QPointF(x, y)), QPointF(x, y), to);
    });
}

} // namespace orv
