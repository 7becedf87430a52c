#include "Common/PImage/Convert.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/ReduceColours.h"
#include "Common/PImage/ConversionPlan.h"
#include "Common/PImage/Pixels/RowFormats.h"
#include "Common/PImage/Private/ConvertToPalette.h"

#include <array>
#include <atomic>
#include <cstring>

namespace orv {

namespace {

int BitsOf(PixelFormat format)
{
    switch (format) {
    case FormatRGB555:
    case FormatGray16:
        return 16;
    case FormatBGR24:
        return 24;
    case FormatBGRA32:
        return 32;
    case FormatRGBA64:
        return 64;
    default:
        return format & 15;
    }
}

using RowConversion = std::function<void(const uint8_t* from, uint8_t* to, int pixels)>;

CDIBPtr ConvertRows(const CDIBPtr& source, PixelFormat target, const RowConversion& convert, const Progress& progress)
{
    const CDIBPtr result = CDIBFactory::GetInstance()->GetDIB(source->GetWidth(), source->GetHeight(), BitsOf(target),
        0, nullptr, nullptr, target == FormatGray16, source->GetFlags());
    if (result.IsEmpty())
        return {};
    result->SetResolution(source->GetHeader().xPelsPerMeter, source->GetHeader().yPelsPerMeter);
    const auto rows = [&](int first, int end) {
        for (int y = first; y < end; ++y)
            convert(source->GetScanLine(y), result->GetScanLine(y), source->GetWidth());
    };
    return ParallelRows(source->GetHeight(), 16, rows, progress) ? result : CDIBPtr();
}

template<auto Function>
RowConversion Rows()
{
    return [](const uint8_t* from, uint8_t* to, int pixels) {
        if constexpr (std::is_invocable_v<decltype(Function), const uint8_t*, uint8_t*, int>)
            Function(from, to, pixels);
        else if constexpr (std::is_invocable_v<decltype(Function), const uint16_t*, uint8_t*, int>)
            Function(reinterpret_cast<const uint16_t*>(from), to, pixels);
        else if constexpr (std::is_invocable_v<decltype(Function), const uint8_t*, uint16_t*, int>)
            Function(from, reinterpret_cast<uint16_t*>(to), pixels);
        else
            Function(reinterpret_cast<const uint16_t*>(from), reinterpret_cast<uint16_t*>(to), pixels);
    };
}

// Conversions in one step; null: over 24 bits.
RowConversion DirectConversion(PixelFormat from, PixelFormat to)
{
    switch (from * 1000 + to) {
    case FormatBGR24 * 1000 + FormatBGRA32:
        return Rows<BgrToBgra>();
    case FormatBGR24 * 1000 + FormatRGBA64:
        return Rows<BgrToRgba16>();
    case FormatBGR24 * 1000 + FormatGray16:
        return Rows<BgrToGray16>();
    case FormatBGR24 * 1000 + FormatGray8:
        return Rows<BgrToGray>();
    case FormatBGRA32 * 1000 + FormatBGR24:
        return Rows<BgraToBgr>();
    case FormatBGRA32 * 1000 + FormatRGBA64:
        return Rows<BgraToRgba16>();
    case FormatRGBA64 * 1000 + FormatBGR24:
        return Rows<Rgba16ToBgr>();
    case FormatRGBA64 * 1000 + FormatBGRA32:
        return Rows<Rgba16ToBgra>();
    case FormatRGBA64 * 1000 + FormatGray16:
        return Rows<Rgba16ToGray16>();
    case FormatGray16 * 1000 + FormatGray8:
        return Rows<Gray16ToGray>();
    case FormatGray16 * 1000 + FormatRGBA64:
        return Rows<Gray16ToRgba16>();
    case FormatRGB555 * 1000 + FormatBGR24:
        return Rows<Rgb555ToBgr>();
    default:
        return {};
    }
}

CDIBPtr ConvertTo24(const CDIBPtr& source, const Progress& progress)
{
    if (const auto direct = DirectConversion(source->GetPixelFormat(), FormatBGR24))
        return ConvertRows(source, FormatBGR24, direct, progress);
    if (source->GetPixelFormat() == FormatGray16)
        return ConvertRows(
            source, FormatBGR24,
            [](const uint8_t* from, uint8_t* to, int pixels) {
                for (int x = 0; x < pixels; ++x)
                    std::memset(to + 3 * x, from[2 * x + 1], 3);
            },
            progress);
    if (source->GetBitCount() > 8)
        return {};

    Palette palette{};
    std::copy_n(source->GetColorTable(), source->GetColorCount(), palette.begin());
    const int bits = source->GetBitCount();
    return ConvertRows(
        source, FormatBGR24,
        [&](const uint8_t* from, uint8_t* to, int pixels) {
            std::vector<uint8_t> indexes;
            if (bits < 8) {
                indexes.resize(size_t(pixels));
                UnpackIndexes(from, indexes.data(), pixels, bits);
                from = indexes.data();
            }
            IndexesToBgr(from, to, pixels, palette);
        },
        progress);
}

template<typename Sample, typename Test>
bool EveryAlpha(const CDIB& source, const Test& test)
{
    std::atomic<bool> all = true;
    const auto rows = [&](int first, int end) {
        for (int y = first; y < end && all; ++y) {
            const auto* row = reinterpret_cast<const Sample*>(source.GetScanLine(y));
            for (int x = 0; x < source.GetWidth(); ++x)
                if (!test(row[4 * x + 3])) {
                    all = false;
                    return;
                }
        }
    };
    return ParallelRows(source.GetHeight(), 64, rows) && all;
}

} // namespace

CDIBPtr IP_ConvertPixelFormat(
    const CDIBPtr& source, PixelFormat target, const Progress& progress, std::span<const ColorQuad> palette)
{
    if (source.IsEmpty())
        return {};
    const PixelFormat format = source->GetPixelFormat();
    if (format == target && (palette.empty() || source->GetBitCount() > 8))
        return source;
    if (target == FormatRGB555)
        return IP_ReduceColors(source, ColourReduction::Ordered, 16, 0, {}, progress);
    const bool isIndexed = target >= FormatGray1 && target != FormatGray16 && target != FormatBGRA32;
    if (isIndexed && target != FormatGray8)
        return ConvertToPalette(source, target, palette, progress);

    if (const auto direct = DirectConversion(format, target))
        return ConvertRows(source, target, direct, progress);
    const CDIBPtr between = ConvertTo24(source, progress);
    if (between.IsEmpty() || target == FormatBGR24)
        return between;
    const auto direct = DirectConversion(FormatBGR24, target);
    return direct ? ConvertRows(between, target, direct, progress) : CDIBPtr();
}

CDIBPtr IP_ConvertOverWhite(const CDIBPtr& source, PixelFormat target, const Progress& progress)
{
    const bool keepsAlpha = target == FormatBGRA32 || target == FormatRGBA64;
    const bool isSeeThrough = source && source->HasAlpha() && !IP_IsOpaque(source)
        && !IP_IsFullyTransparent(source); // else nothing but white would be left
    return IP_ConvertPixelFormat(
        isSeeThrough && !keepsAlpha ? IP_FlattenAlphaOnWhite(source, progress) : source, target, progress);
}

CDIBPtr IP_ConvertToAlphaFormat(const CDIBPtr& source)
{
    if (source.IsEmpty() || source->HasAlpha())
        return source;
    return IP_ConvertPixelFormat(source, source->Is16BitPerChannel() ? FormatRGBA64 : FormatBGRA32);
}

bool IP_ConvertToWorkingFormat(CDIBPtr& buffer)
{
    constexpr std::array formats{FormatRGBA64, FormatBGR24};
    if (buffer)
        buffer = IP_ConvertPixelFormat(buffer, IP_ChooseBestPixelFormat(buffer->GetPixelFormat(), formats));
    return !buffer.IsEmpty();
}

template<typename Sample, int Red, int Blue>
static void RowToGray(uint8_t* row, int pixels)
{
    auto* pixel = reinterpret_cast<Sample*>(row);
    for (int x = 0; x < pixels; ++x, pixel += 4)
        pixel[0] = pixel[1] = pixel[2]
            = Sample((uint32_t(pixel[Red]) * 306 + uint32_t(pixel[1]) * 601 + uint32_t(pixel[Blue]) * 117 + 512) >> 10);
}

bool IP_ConvertToGrayInPlace(const CDIBPtr& buffer)
{
    if (buffer.IsEmpty() || !buffer->HasAlpha())
        return false;
    const auto convert = buffer->GetBitCount() == 32 ? RowToGray<uint8_t, 2, 0> : RowToGray<uint16_t, 0, 2>;
    return ParallelRows(buffer->GetHeight(), 32, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            convert(buffer->GetScanLine(y), buffer->GetWidth());
    });
}

CDIBPtr IP_FlattenAlphaOnWhite(const CDIBPtr& source, const Progress& progress)
{
    if (source.IsEmpty() || !source->HasAlpha())
        return {};
    if (source->GetPixelFormat() == FormatBGRA32)
        return ConvertRows(source, FormatBGR24, Rows<BgraOverWhite>(), progress);
    return ConvertRows(source, FormatRGBA64, Rows<Rgba16OverWhite>(), progress);
}

bool IP_ReduceTo8BitPerChannel(CDIBPtr& buffer, const Progress& progress)
{
    if (buffer.IsEmpty())
        return false;
    if (!buffer->Is16BitPerChannel())
        return true;
    const CDIBPtr reduced
        = IP_ConvertPixelFormat(buffer, buffer->GetPixelFormat() == FormatGray16 ? FormatGray8 : FormatBGR24, progress);
    if (reduced.IsEmpty())
        return false;
    buffer = reduced;
    return true;
}

bool IP_IsOpaque(const CDIBPtr& source)
{
    if (source.IsEmpty() || !source->HasAlpha())
        return false;
    return source->GetBitCount() == 32 ? EveryAlpha<uint8_t>(*source, [](uint8_t alpha) { return alpha == 255; })
                                       : EveryAlpha<uint16_t>(*source, [](uint16_t alpha) { return alpha == 65535; });
}

bool IP_IsFullyTransparent(const CDIBPtr& source)
{
    if (source.IsEmpty() || !source->HasAlpha())
        return false;
    return source->GetBitCount() == 32 ? EveryAlpha<uint8_t>(*source, [](uint8_t alpha) { return alpha == 0; })
                                       : EveryAlpha<uint16_t>(*source, [](uint16_t alpha) { return alpha == 0; });
}

} // namespace orv
