#include "Common/PImage/CDIB.h"

#include "Common/Base/LargeMemory.h"

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <new>

namespace orv {

namespace {

PixelFormat FormatOf(const BitmapHeader& header, const std::vector<ColorQuad>& colors)
{
    if (header.compression == CompressionGray16)
        return FormatGray16;
    // Whoever gets FormatGray8 takes the indexes for brightness, so greys in another order count as colours.
    const bool gray = std::all_of(colors.begin(), colors.end(), [&](const ColorQuad& color) {
        return color.IsGray() && (header.bitCount < 8 || color.red == &color - colors.data());
    });
    switch (header.bitCount) {
    case 1:
    case 4:
    case 8:
        return PixelFormat((gray ? 64 : 128) + header.bitCount);
    case 16:
        return FormatRGB555;
    case 24:
        return FormatBGR24;
    case 32:
        return FormatBGRA32;
    case 64:
        return FormatRGBA64;
    default:
        return FormatNone;
    }
}

} // namespace

uint8_t* CDIB::AllocatePixels(size_t bytes)
{
    return static_cast<uint8_t*>(AllocateLarge(bytes));
}

void CDIB::FreePixels(uint8_t* pixels)
{
    std::free(pixels);
}

size_t CDIB::GetPackedStride(int width, int bitCount)
{
    return (size_t(width) * size_t(bitCount) + 31) / 32 * 4;
}

void CDIB::MakeHeader(int width, int height, int bitCount, int colorCount, const ColorQuad* colors, bool gray)
{
    m_header.width = std::abs(width);
    m_header.height = std::abs(height);
    m_header.bitCount = uint16_t(bitCount);
    if (gray && bitCount == 16) // else readers would take two bytes for each pixel
        m_header.compression = CompressionGray16;
    if (bitCount == 48 || bitCount == 64)
        m_header.compression = CompressionDeep;
    if (bitCount == 32)
        m_header.compression = CompressionRoundedRows;

    if (bitCount <= 8 && !colors)
        colorCount = 1 << bitCount;
    colorCount = bitCount <= 8 ? std::clamp(colorCount, 1, 1 << bitCount) : 0;
    m_colors.resize(size_t(colorCount));
    if (colors)
        std::copy_n(colors, colorCount, m_colors.begin());
    else
        for (int i = 0; i < colorCount; ++i) {
            const auto value = uint8_t((i * 255 + (colorCount - 1) / 2) / (colorCount - 1));
            m_colors[size_t(i)] = {value, value, value, 0};
        }
    m_header.colorsUsed = m_header.colorsImportant = uint32_t(colorCount);

    m_format = FormatOf(m_header, m_colors);
    m_stride = bitCount == 32 ? GetStride32(GetWidth()) : GetPackedStride(GetWidth(), bitCount);
}

CDIB::CDIB(int width, int height, int bitCount, int colorCount, const ColorQuad* colors, uint8_t* pixels, bool gray,
    uint32_t flags)
    : m_flags(flags)
{
    MakeHeader(width, height, bitCount, colorCount, colors, gray);
    m_bits = pixels ? pixels : AllocatePixels(GetImageBytes());
    if (!m_bits)
        throw std::bad_alloc();
}

CDIB::CDIB(int width, int height, int bitCount, int colorCount, const ColorQuad* colors, bool gray, CDIBPtr parent,
    size_t byteOffset)
    : m_bits(parent->m_bits + byteOffset)
    , m_parent(std::move(parent))
{
    MakeHeader(width, height, bitCount, colorCount, colors, gray);
}

CDIB::~CDIB()
{
    if (m_parent.IsEmpty())
        FreePixels(m_bits);
}

double CDIB::GetDiagonal() const
{
    return std::hypot(GetWidth(), GetHeight());
}

bool CDIB::IsSameSize(const CDIBPtr& other) const
{
    return !other.IsEmpty() && GetSize() == other->GetSize();
}

int CDIB::GetChannelCount() const
{
    switch (m_format) {
    case FormatRGBA64:
    case FormatBGRA32:
        return 4;
    case FormatNone:
    case FormatRGB555:
    case FormatBGR24:
        return 3;
    default:
        return 1;
    }
}

bool CDIB::IsGrayscale() const
{
    return m_format == FormatGray16 || (m_format >= FormatGray1 && m_format <= FormatGray8);
}

size_t CDIB::GetPackedImageBytes() const
{
    return GetPackedStride(GetWidth(), GetBitCount()) * size_t(GetHeight());
}

void CDIB::SetResolution(int xPelsPerMeter, int yPelsPerMeter)
{
    m_header.xPelsPerMeter = xPelsPerMeter;
    m_header.yPelsPerMeter = yPelsPerMeter;
}

uint8_t* CDIB::GetScanLine(int storageRow)
{
    return storageRow >= 0 && storageRow < GetHeight() ? m_bits + size_t(storageRow) * m_stride : nullptr;
}

const uint8_t* CDIB::GetScanLine(int storageRow) const
{
    return const_cast<CDIB*>(this)->GetScanLine(storageRow);
}

ColorQuad CDIB::GetPixel(int x, int y, uint64_t* value64, uint32_t* value32) const
{
    const uint8_t* row = x >= 0 && x < GetWidth() ? GetScanLine(GetHeight() - 1 - y) : nullptr;
    if (!row)
        return {};

    const auto indexed = [&](size_t index) { return index < m_colors.size() ? m_colors[index] : ColorQuad(); };
    ColorQuad color;
    switch (GetBitCount()) {
    case 1:
        color = indexed(row[x / 8] >> (7 - x % 8) & 1);
        break;
    case 4:
        color = indexed(x % 2 ? row[x / 2] & 15 : row[x / 2] >> 4);
        break;
    case 8:
        color = indexed(row[x]);
        break;
    case 16: {
        uint16_t value;
        std::memcpy(&value, row + 2 * x, 2);
        if (m_format == FormatGray16)
            color.blue = color.green = color.red = uint8_t(value >> 8);
        else
            color = {uint8_t(value << 3 & 0xF8), uint8_t(value >> 2 & 0xF8), uint8_t(value >> 7 & 0xF8), 0};
        break;
    }
    case 24:
        color = {row[3 * x], row[3 * x + 1], row[3 * x + 2], 0};
        break;
    case 32:
        color = {row[4 * x], row[4 * x + 1], row[4 * x + 2], 0};
        if (value32)
            std::memcpy(value32, row + 4 * x, 4);
        break;
    case 64: {
        const uint8_t* words = row + 8 * x;
        color = {words[5], words[3], words[1], 0};
        if (value64)
            std::memcpy(value64, words, 8);
        break;
    }
    default:
        break;
    }
    color.reserved = 0;
    return color;
}

ColorQuad CDIB::GetPixelBGRA(int x, int y) const
{
    uint64_t deep = ~uint64_t(0);
    uint32_t value = ~uint32_t(0);
    ColorQuad color = GetPixel(x, y, &deep, &value);
    color.reserved = m_format == FormatRGBA64 ? uint8_t(deep >> 56) : uint8_t(value >> 24);
    return color;
}

void CDIB::SetPixel24(int x, int y, ColorQuad color)
{
    uint8_t* row = x >= 0 && x < GetWidth() ? GetScanLine(GetHeight() - 1 - y) : nullptr;
    if (row && GetBitCount() == 24)
        std::memcpy(row + 3 * x, &color, 3);
}

void CDIB::CopyPackedPixelsTo(uint8_t* to) const
{
    const size_t bytes = GetPackedStride(GetWidth(), GetBitCount());
    for (int row = 0; row < GetHeight(); ++row, to += bytes)
        std::memcpy(to, GetScanLine(row), bytes);
}

} // namespace orv
