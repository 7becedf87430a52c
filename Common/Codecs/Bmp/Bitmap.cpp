#include "Common/Codecs/Bmp/Bitmap.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>

namespace orv {

namespace {

uint32_t Number(const std::vector<uint8_t>& bytes, size_t at, size_t count)
{
    uint32_t value = 0;
    for (size_t i = 0; i < count && at + i < bytes.size(); ++i)
        value |= uint32_t(bytes[at + i]) << 8 * i;
    return value;
}

// The bits under a mask, stretched to a byte.
uint8_t Channel(uint32_t pixel, uint32_t mask)
{
    const int shift = std::countr_zero(mask);
    const uint64_t most = mask >> shift;
    return uint8_t(((pixel & mask) >> shift) * uint64_t(255) / most);
}

} // namespace

int ReadBitmapHeader(const CInput& input, uint64_t at, Bitmap& bitmap)
{
    const auto header = input.Read(at, 124);
    const uint32_t size = Number(header, 0, 4);
    const bool isOld = size == 12;
    if (header.size() < 12 || (!isOld && size < 40) || size > 1024)
        return ORV_E_DAMAGED;
    const auto height = isOld ? int32_t(Number(header, 6, 2)) : int32_t(Number(header, 8, 4));
    bitmap.width = Number(header, 4, isOld ? 2 : 4);
    bitmap.height = uint32_t(std::abs(int64_t(height)));
    bitmap.topDown = height < 0;
    bitmap.bits = Number(header, isOld ? 10 : 14, 2);
    const auto perInch = [&](size_t at) { return isOld ? 0 : uint32_t(Number(header, at, 4) * 0.0254 + 0.5); };
    bitmap.dpiX = perInch(24);
    bitmap.dpiY = perInch(28);
    bitmap.compression = Bitmap::Compression(isOld ? 0 : Number(header, 16, 4));
    if (bitmap.width == 0 || bitmap.width > INT32_MAX || bitmap.height == 0)
        return ORV_E_DAMAGED;

    constexpr std::array depths{1U, 2U, 4U, 8U, 16U, 24U, 32U};
    if (std::find(depths.begin(), depths.end(), bitmap.bits) == depths.end())
        return ORV_E_UNSUPPORTED;
    const bool hasMasks = bitmap.compression == Bitmap::Masks || bitmap.compression == Bitmap::AlphaMasks;
    if (!(bitmap.compression == Bitmap::None || (bitmap.compression == Bitmap::Rle8 && bitmap.bits == 8)
            || (bitmap.compression == Bitmap::Rle4 && bitmap.bits == 4) || (hasMasks && bitmap.bits >= 16)))
        return ORV_E_UNSUPPORTED;

    bitmap.pixelsAt = at + size;
    if (hasMasks) {
        // They are part of the longer headers and follow the short one.
        const auto masks = input.Read(at + 40, 16);
        bitmap.masks = {Number(masks, 8, 4), Number(masks, 4, 4), Number(masks, 0, 4), 0};
        if (bitmap.compression == Bitmap::AlphaMasks || size >= 56)
            bitmap.masks[3] = Number(masks, 12, 4);
        if (size == 40)
            bitmap.pixelsAt += bitmap.compression == Bitmap::AlphaMasks ? 16 : 12;
        if (!bitmap.masks[0] || !bitmap.masks[1] || !bitmap.masks[2])
            return ORV_E_DAMAGED;
    } else if (bitmap.bits == 16)
        bitmap.masks = {0x1F, 0x3E0, 0x7C00, 0};

    if (bitmap.bits <= 8) {
        const uint32_t used = isOld ? 0 : Number(header, 32, 4);
        const uint32_t count = used && used <= 256 ? used : 1U << bitmap.bits;
        const size_t entry = isOld ? 3 : 4;
        const auto colours = input.Read(bitmap.pixelsAt, count * entry);
        for (uint32_t i = 0; i < count; ++i)
            bitmap.colours[i] = Number(colours, i * entry, 3);
        bitmap.pixelsAt += count * entry;
    }
    return ORV_OK;
}

void Bitmap::ConvertRow(const uint8_t* from, uint8_t* to) const
{
    if (bits == 24) {
        std::memcpy(to, from, size_t(width) * 3);
        return;
    }
    const uint32_t bytes = bits / 8;
    for (uint32_t x = 0; x < width; ++x) {
        if (bits <= 8) {
            const uint32_t perByte = 8 / bits, shift = 8 - bits * (x % perByte + 1);
            const uint32_t colour = colours[from[x / perByte] >> shift & ((1U << bits) - 1)];
            std::memcpy(to, &colour, 3);
        } else if (masks[0]) {
            uint32_t pixel = 0;
            std::memcpy(&pixel, from + size_t(x) * bytes, bytes);
            for (size_t channel = 0; channel < (HasAlpha() ? 4U : 3U); ++channel)
                to[channel] = Channel(pixel, masks[channel]);
        } else
            std::memcpy(to, from + size_t(x) * 4, 3);
        to += HasAlpha() ? 4 : 3;
    }
}

std::vector<uint8_t> Bitmap::Unpack(const std::vector<uint8_t>& data, bool& whole) const
{
    std::vector<uint8_t> pixels(size_t(width) * height);
    uint64_t x = 0, y = 0;
    size_t at = 0;
    const auto put = [&](uint8_t index) {
        if (x < width && y < height)
            pixels[size_t(y * width + x)] = index;
        ++x;
    };
    const bool isNibbles = compression == Rle4;
    const auto nibble = [](uint8_t pair, uint32_t i) { return uint8_t(i % 2 ? pair & 15 : pair >> 4); };

    whole = true;
    while (y < height) {
        if (at + 2 > data.size()) {
            whole = false;
            break;
        }
        const uint8_t count = data[at], value = data[at + 1];
        at += 2;
        if (count > 0) {
            for (uint32_t i = 0; i < count; ++i)
                put(isNibbles ? nibble(value, i) : value);
        } else if (value == 0) {
            x = 0;
            ++y;
        } else if (value == 1) {
            break;
        } else if (value == 2) {
            if (at + 2 <= data.size()) {
                x += data[at];
                y += data[at + 1];
            }
            at += 2;
        } else { // so many pixels as they are, padded to two bytes
            const size_t bytes = isNibbles ? (value + 1U) / 2 : value;
            for (uint32_t i = 0; i < value && at + bytes <= data.size(); ++i)
                put(isNibbles ? nibble(data[at + i / 2], i) : data[at + i]);
            at += (bytes + 1) / 2 * 2;
        }
    }
    return pixels;
}

} // namespace orv
