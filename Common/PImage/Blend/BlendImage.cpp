#include "Common/PImage/Blend/BlendImage.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Private/BlendRules.h"
#include "Common/PImage/Private/SampleRows.h"

#include <cstring>

namespace orv {

namespace {

template<typename Sample>
Sample* PixelAt(CDIB& dib, int x, int y)
{
    return RowOf<Sample>(dib, dib.GetHeight() - 1 - y) + ptrdiff_t(x) * (dib.GetBytesPerPixel() / int(sizeof(Sample)));
}

template<typename Sample>
const Sample* MaskAt(const CDIBPtr& mask, int x, int y)
{
    return mask ? PixelAt<Sample>(*mask, x, y) : nullptr;
}

template<typename Body>
bool ForEachLine(const QRect& area, const Progress& progress, const Body& body)
{
    const auto lines = [&](int first, int end) {
        for (int y = area.top() + first; y < area.top() + end; ++y) {
            t_dissolveDice.seed(uint32_t(y + 1) * 2654435761U);
            body(y);
        }
    };
    return area.isEmpty() || ParallelRows(area.height(), 16, lines, progress);
}

template<typename Sample>
void BlendPixel(Sample* to, const Sample* from, int weight, int channels, const IPCombineParams& params)
{
    if (weight <= 0)
        return;
    if (params.blendMode == BlendMode::Normal)
        BlendRules<Sample>::NormalPixel(to, from, weight, channels, params.alphaChannelBlend);
    else
        BlendRules<Sample>::ModePixel(
            to, from, weight, params.blendMode, channels, params.alphaChannelBlend, params.screenOverlayMix);
}

template<typename Sample>
void BlendLine(Sample* to, const Sample* toMask, const Sample* from, const Sample* fromMask, int width, int channels,
    const IPCombineParams& params)
{
    constexpr uint32_t most = Sample(~0);
    const uint32_t opacity = uint32_t(std::clamp(params.opacity, 0, 100)) * most / 100;
    const bool isCopy = !toMask && !fromMask && opacity == most && params.blendMode == BlendMode::Normal;
    if (isCopy && (channels < 4 || params.alphaChannelBlend == AlphaChannelBlend::AllChannels)) {
        std::memmove(to, from, size_t(width * channels) * sizeof(Sample));
        return;
    }
    for (int x = 0; x < width; ++x, to += channels, from += channels) {
        const uint32_t mask = toMask && fromMask ? Fraction(toMask[x], fromMask[x])
            : toMask                             ? toMask[x]
            : fromMask                           ? fromMask[x]
                                                 : most;
        BlendPixel(to, from, int((mask * opacity + (channels == 1 ? most / 2 : 0)) / most), channels, params);
    }
}

bool IsMaskOf(const CDIBPtr& mask, const CDIB& picture)
{
    return !mask
        || (mask->GetSize() == picture.GetSize() && mask->GetBitCount() == (picture.Is16BitPerChannel() ? 16 : 8));
}

bool Covers(const CDIBPtr& picture, const QRect& area)
{
    return picture && (area.isEmpty() || picture->GetRect().contains(area));
}

CDIBPtr WidenedFor(const CDIBPtr& mask, const CDIB& picture)
{
    return mask && picture.Is16BitPerChannel() ? IP_ConvertPixelFormat(mask, FormatGray16) : mask;
}

// `sourceAt(x, y)` gives the source's pixel there.
template<typename Sample, typename SourceAt>
bool BlendOverBase(const CDIBPtr& output, const CDIBPtr& base, const CDIBPtr& mask, const QRect& area,
    const IPCombineParams& params, const SourceAt& sourceAt)
{
    const bool isReduced = output->GetBitCount() == 24 && base->GetBitCount() == 64;
    if (!Covers(base, area) || !Covers(mask, area) || mask->GetBitCount() != 8 || output->GetBitCount() < 8
        || (base->GetBitCount() != output->GetBitCount() && !isReduced))
        return false;
    const int channels = output->GetBytesPerPixel() / int(sizeof(Sample));
    return ForEachLine(area, {}, [&](int y) {
        for (int x = area.left(); x <= area.right(); ++x) {
            Sample* to = PixelAt<Sample>(*output, x, y);
            if (isReduced) {
                const uint16_t* deep = PixelAt<uint16_t>(*base, x, y);
                std::transform(
                    deep, deep + 3, std::reverse_iterator(to + 3), [](uint16_t value) { return value >> 8; });
            } else
                std::memmove(to, PixelAt<Sample>(*base, x, y), size_t(channels) * sizeof(Sample));
            const int weight = (ToSample<Sample>(*PixelAt<uint8_t>(*mask, x, y)) * params.opacity + 50) / 100;
            BlendPixel<Sample>(to, sourceAt(x, y), weight, channels, params);
        }
    });
}

} // namespace

bool BlendSameFormat(const CDIBPtr& destination, const CDIBPtr& destinationMask, const CDIBPtr& source,
    const CDIBPtr& sourceMask, const IPCombineParams& params, const Progress& progress)
{
    if (!destination || !source || destination->GetBitCount() != source->GetBitCount()
        || destination->GetPixelFormat() == FormatRGB555 || !IsMaskOf(destinationMask, *destination)
        || !IsMaskOf(sourceMask, *source))
        return false;
    const QRect area = QRect(params.addPoint, source->GetSize()) & destination->GetRect()
        & params.clip.value_or(destination->GetRect());
    const int sourceLeft = area.left() - params.addPoint.x();

    if (destination->GetBitCount() < 8) // colour numbers can't be mixed
        return ForEachLine(area, progress, [&](int y) {
            const int sourceY = y - params.addPoint.y();
            const uint8_t* toMask = MaskAt<uint8_t>(destinationMask, area.left(), y);
            const uint8_t* fromMask = MaskAt<uint8_t>(sourceMask, sourceLeft, sourceY);
            for (int x = 0; x < area.width(); ++x)
                if ((!toMask || toMask[x]) && (!fromMask || fromMask[x]))
                    IP_CopyRect(source, {sourceLeft + x, sourceY, 1, 1}, destination, {area.left() + x, y});
        });

    return WithSamples(*destination, [&]<typename Sample>(Sample) {
        const int channels = destination->GetBytesPerPixel() / int(sizeof(Sample));
        return ForEachLine(area, progress, [&](int y) {
            const int sourceY = y - params.addPoint.y();
            BlendLine<Sample>(PixelAt<Sample>(*destination, area.left(), y),
                MaskAt<Sample>(destinationMask, area.left(), y), PixelAt<Sample>(*source, sourceLeft, sourceY),
                MaskAt<Sample>(sourceMask, sourceLeft, sourceY), area.width(), channels, params);
        });
    });
}

bool BlendImageOnto(const CDIBPtr& destination, const CDIBPtr& destinationMask, const CDIBPtr& source,
    const CDIBPtr& sourceMask, const IPCombineParams& params, const Progress& progress)
{
    if (!destination || !source)
        return false;
    const std::span palette(destination->GetColorTable(), size_t(destination->GetColorCount()));
    const CDIBPtr converted = source->GetPixelFormat() == destination->GetPixelFormat()
        ? source
        : IP_ConvertPixelFormat(source, destination->GetPixelFormat(), progress, palette);
    return BlendSameFormat(destination, destinationMask, converted, sourceMask, params);
}

CDIBPtr CompositeImages(const CDIBPtr& destination, const CDIBPtr& destinationMask, const CDIBPtr& source,
    const CDIBPtr& sourceMask, const IPCombineParams& params, const Progress& progress)
{
    const CDIBPtr result = CDIBFactory::GetInstance()->Clone(destination);
    if (!result || !source)
        return {};
    const CDIBPtr toMask = WidenedFor(destinationMask, *result), fromMask = WidenedFor(sourceMask, *result);
    if (bool(toMask) != bool(destinationMask) || bool(fromMask) != bool(sourceMask))
        return {};
    const CDIBPtr converted = IP_ConvertPixelFormat(source, result->GetPixelFormat());
    return BlendSameFormat(result, toMask, converted, fromMask, params, progress) ? result : CDIBPtr();
}

bool BlendImageThroughMask(const CDIBPtr& destination, const CDIBPtr& source, const CDIBPtr& mask,
    const IPCombineParams& params, const CDIBPtr& secondMask)
{
    if (!destination || !source || !mask || !destination->IsSameSize(source) || mask->GetBitCount() != 8
        || destination->GetBitCount() % 8 != 0 || destination->GetBitCount() == 16 || destination->Is16BitPerChannel()
        || !IsMaskOf(secondMask, *destination))
        return false;
    const CDIBPtr converted = source->GetBitCount() == destination->GetBitCount()
        ? source
        : IP_ConvertPixelFormat(source, destination->GetPixelFormat());
    const QRect area = QRect(params.addPoint, mask->GetSize()) & destination->GetRect();
    const int channels = destination->GetBytesPerPixel();
    return converted && ForEachLine(area, {}, [&](int y) {
        uint8_t* to = PixelAt<uint8_t>(*destination, area.left(), y);
        const uint8_t* from = PixelAt<uint8_t>(*converted, area.left(), y);
        const uint8_t* first = MaskAt<uint8_t>(mask, area.left() - params.addPoint.x(), y - params.addPoint.y());
        const uint8_t* second = MaskAt<uint8_t>(secondMask, area.left(), y);
        for (int x = 0; x < area.width(); ++x, to += channels, from += channels)
            BlendPixel(
                to, from, (first[x] * params.opacity * (second ? second[x] : 255) + 12750) / 25500, channels, params);
    });
}

bool BlendImageOverBase(const CDIBPtr& output, const CDIBPtr& base, const CDIBPtr& source, const CDIBPtr& mask,
    const IPCombineParams& params)
{
    if (!output || !base)
        return false;
    const QRect area = params.clip.value_or(output->GetRect()) & output->GetRect();
    if (!Covers(source, area) || source->GetBitCount() != output->GetBitCount())
        return false;
    return WithSamples(*output, [&]<typename Sample>(Sample) {
        return BlendOverBase<Sample>(
            output, base, mask, area, params, [&](int x, int y) { return PixelAt<Sample>(*source, x, y); });
    });
}

bool BlendColorOverBase(
    const CDIBPtr& output, const CDIBPtr& base, ColorRef colour, const CDIBPtr& mask, const IPCombineParams& params)
{
    if (!output || !base)
        return false;
    return WithSamples(*output, [&]<typename Sample>(Sample) {
        const auto channel = [&](int shift) { return int(ToSample<Sample>(uint8_t(uint32_t(colour) >> shift))); };
        std::array<Sample, 4> pixel{0, 0, 0, Sample(~0)};
        StoreRgb({channel(0), channel(8), channel(16)}, pixel.data());
        const QRect area = params.clip.value_or(output->GetRect()) & output->GetRect();
        return BlendOverBase<Sample>(output, base, mask, area, params, [&](int, int) { return pixel.data(); });
    });
}

bool PasteImageAt(const CDIBPtr& destination, const CDIBPtr& source, QPoint at)
{
    return source && IP_CopyRect(source, source->GetRect(), destination, at);
}

} // namespace orv
