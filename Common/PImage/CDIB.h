// CDIB: the pixels of one picture; every page, thumbnail, layer, mask and filter result is one.
//
// ROW 0 IS THE BOTTOM ROW. GetScanLine counts these storage rows; GetPixel and SetPixel24 count from the top.
// ToQImage gives an upright picture.
//
// Buffers come from CDIBFactory and are passed around as CDIBPtr. Their shape never changes, so any number of
// threads may read one; threads that write share out the rows.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/PixelFormat.h"

#include <QRect>
#include <QSize>

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace orv {

// The header of a device-independent bitmap, as files and the clipboard hold it.
struct BitmapHeader {
    uint32_t size = 40;
    int32_t width = 0, height = 0;
    uint16_t planes = 1, bitCount = 0;
    uint32_t compression = 0, imageBytes = 0;
    int32_t xPelsPerMeter = 0, yPelsPerMeter = 0;
    uint32_t colorsUsed = 0, colorsImportant = 0;
};
static_assert(sizeof(BitmapHeader) == 40);

// Own values of BitmapHeader::compression; stored buffers carry them.
enum : uint32_t { CompressionGray16 = 1000, CompressionDeep = 1001, CompressionRoundedRows = 1002 };

struct ColorQuad {
    uint8_t blue = 0, green = 0, red = 0, reserved = 0;

    [[nodiscard]] bool IsGray() const { return blue == green && green == red; }
    bool operator==(const ColorQuad&) const = default;
};

class CDIB {
public:
    // Makes the pixels (not cleared; std::bad_alloc when there is no memory), or takes over `pixels`, which come
    // from AllocatePixels. Without a colour table, buffers of up to 8 bits get a ramp from black to white.
    CDIB(int width, int height, int bitCount, int colorCount = 0, const ColorQuad* colors = nullptr,
        uint8_t* pixels = nullptr, bool gray = false, uint32_t flags = 0);

    // Shows the pixels of another buffer, from a byte offset on, in a shape of its own.
    CDIB(int width, int height, int bitCount, int colorCount, const ColorQuad* colors, bool gray, CDIBPtr parent,
        size_t byteOffset);

    ~CDIB();
    CDIB(const CDIB&) = delete;
    CDIB& operator=(const CDIB&) = delete;

    [[nodiscard]] int GetWidth() const { return m_header.width; }
    [[nodiscard]] int GetHeight() const { return m_header.height; }
    [[nodiscard]] QSize GetSize() const { return {GetWidth(), GetHeight()}; }
    [[nodiscard]] QRect GetRect() const { return {{}, GetSize()}; }
    [[nodiscard]] double GetDiagonal() const;
    [[nodiscard]] bool IsSameSize(const CDIBPtr& other) const;

    [[nodiscard]] int GetBitCount() const { return m_header.bitCount; }
    [[nodiscard]] int GetBytesPerPixel() const { return GetBitCount() / 8; }
    [[nodiscard]] PixelFormat GetPixelFormat() const { return m_format; }
    [[nodiscard]] int GetChannelCount() const;
    [[nodiscard]] bool HasAlpha() const { return m_format == FormatBGRA32 || m_format == FormatRGBA64; }
    [[nodiscard]] bool Is16BitPerChannel() const { return m_format == FormatRGBA64 || m_format == FormatGray16; }
    [[nodiscard]] bool IsGrayscale() const;

    // Bytes from one row to the next, and those of the ordinary layout: rows of 32 bits are padded to 16 bytes
    // here and need no padding there.
    [[nodiscard]] size_t GetStride() const { return m_stride; }
    [[nodiscard]] static size_t GetStride32(int width) { return (size_t(width) * 4 + 15) / 16 * 16; }
    [[nodiscard]] static size_t GetPackedStride(int width, int bitCount);
    [[nodiscard]] size_t GetImageBytes() const { return m_stride * size_t(GetHeight()); }
    [[nodiscard]] size_t GetPackedImageBytes() const;

    [[nodiscard]] const BitmapHeader& GetHeader() const { return m_header; }
    void SetResolution(int xPelsPerMeter, int yPelsPerMeter);
    [[nodiscard]] const ColorQuad* GetColorTable() const { return m_colors.empty() ? nullptr : m_colors.data(); }
    [[nodiscard]] int GetColorCount() const { return int(m_colors.size()); }

    [[nodiscard]] uint8_t* GetBits() { return m_bits; }
    [[nodiscard]] const uint8_t* GetBits() const { return m_bits; }

    // Null outside the picture.
    [[nodiscard]] uint8_t* GetScanLine(int storageRow);
    [[nodiscard]] const uint8_t* GetScanLine(int storageRow) const;

    // Black outside the picture. Of deep pixels the high bytes; the value outputs, if given, get all bits.
    [[nodiscard]] ColorQuad GetPixel(int x, int y, uint64_t* value64 = nullptr, uint32_t* value32 = nullptr) const;
    // With alpha in the fourth byte, 255 where the format has none.
    [[nodiscard]] ColorQuad GetPixelBGRA(int x, int y) const;
    void SetPixel24(int x, int y, ColorQuad color);

    // All rows, bottom row first, in the ordinary layout.
    void CopyPackedPixelsTo(uint8_t* to) const;

    // Marks that others put on the content; they travel with clones.
    [[nodiscard]] uint32_t GetFlags() const { return m_flags; }
    void AddFlags(uint32_t flags) { m_flags |= flags; }

    // Memory for pixels: aligned for vector loads, in huge pages when large. Null when there is none.
    [[nodiscard]] static uint8_t* AllocatePixels(size_t bytes);
    static void FreePixels(uint8_t* pixels);

private:
    friend class CDIBPtr;
    friend class CDIBFactory;

    void MakeHeader(int width, int height, int bitCount, int colorCount, const ColorQuad* colors, bool gray);

    BitmapHeader m_header;
    std::vector<ColorQuad> m_colors;
    PixelFormat m_format = FormatNone;
    size_t m_stride = 0;
    uint8_t* m_bits = nullptr;
    CDIBPtr m_parent; // whose pixels these are; empty when they are our own
    uint32_t m_flags = 0;

    std::atomic<int> m_references = 0; // the handles
    bool m_registered = false;         // the factory knows this buffer
};

} // namespace orv
