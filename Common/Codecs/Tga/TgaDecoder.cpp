// Reads Targa files: their rows are those of bitmaps, the bottom one first. Nothing marks their first bytes, so only
// the name tells what they are.
#include "Common/Codecs/Tga/TgaDecoder.h"

#include "Common/Codecs/Bmp/Bitmap.h"

#include <algorithm>
#include <cstring>

namespace orv {

namespace {

constexpr std::array<uint32_t, 4> s_fiveBits{0x1F, 0x3E0, 0x7C00, 0};

class CTgaDecoder : public CDecoder {
public:
    explicit CTgaDecoder(const CInput& input)
        : m_input(input)
    {
    }

    int ReadHeader()
    {
        enum Kind { Indexes = 1, Colours = 2, Greys = 3, Packed = 8 };
        const auto head = m_input.Read(0, 18);
        if (head.size() < 18)
            return ORV_E_DAMAGED;
        const auto number = [&head](size_t at) { return uint32_t(head[at]) | uint32_t(head[at + 1]) << 8; };
        const int kind = head[2] & ~Packed;
        m_isPacked = head[2] & Packed;
        m_bitmap.width = number(12);
        m_bitmap.height = number(14);
        m_bitmap.bits = (head[16] + 7U) / 8 * 8;
        m_bitmap.topDown = head[17] & 0x20;
        if (m_bitmap.width == 0 || m_bitmap.height == 0)
            return ORV_E_DAMAGED;
        if (kind == Colours ? m_bitmap.bits < 16 || m_bitmap.bits > 32
                            : m_bitmap.bits != 8 || (kind != Indexes && kind != Greys))
            return ORV_E_UNSUPPORTED;
        if (m_bitmap.bits == 16)
            m_bitmap.masks = s_fiveBits;
        else if (m_bitmap.bits == 32 && (head[17] & 15) == 8)
            m_bitmap.masks = {0xFF, 0xFF00, 0xFF0000, 0xFF000000};

        m_bitmap.pixelsAt = 18 + head[0];
        const uint32_t first = number(3), count = head[1] ? number(5) : 0, bits = (head[7] + 7U) / 8 * 8;
        if (kind == Indexes && !ReadColours(first, count, bits))
            return ORV_E_DAMAGED;
        for (uint32_t i = 0; i < 256 && kind == Greys; ++i)
            m_bitmap.colours[i] = i * 0x010101;
        m_bitmap.pixelsAt += uint64_t(count) * bits / 8;
        return ORV_OK;
    }

    int GetPageInfo(uint32_t /*page*/, orv_page_info& info) override
    {
        info.width = m_bitmap.width;
        info.height = m_bitmap.height;
        info.bits = 8;
        info.samples = m_bitmap.bits / 8;
        return ORV_OK;
    }

    int Begin(const orv_decode& /*what*/, orv_frame& frame) override
    {
        const uint64_t bytes = uint64_t(m_bitmap.width) * m_bitmap.height * m_bitmap.bits / 8;
        if (!FitsInMemory(bytes))
            return ORV_E_MEMORY;
        m_row = 0;
        m_pixels = m_input.Read(m_bitmap.pixelsAt, m_isPacked ? m_input.Size() : bytes, UINT64_MAX);
        if (m_isPacked)
            m_pixels = Unpack(m_pixels, bytes);
        m_isWhole = m_pixels.size() >= bytes;
        m_pixels.resize(bytes); // cut files: the rest is black
        if (m_bitmap.HasAlpha() && IsInvisible())
            m_bitmap.masks[3] = 0; // some programs promise alpha and leave it empty
        frame.width = m_bitmap.width;
        frame.height = m_bitmap.height;
        frame.format = m_bitmap.HasAlpha() ? PixelCode::BGRA32 : PixelCode::BGR24;
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override
    {
        const size_t bytes = size_t(m_bitmap.width) * m_bitmap.bits / 8;
        for (count = std::min(count, m_bitmap.height - m_row); done < count; ++done, ++m_row) {
            const uint32_t stored = m_bitmap.topDown ? m_row : m_bitmap.height - 1 - m_row;
            m_bitmap.ConvertRow(&m_pixels[stored * bytes], to + stride * int64_t(done));
        }
        return m_row == m_bitmap.height && !m_isWhole ? ORV_E_DAMAGED : ORV_OK;
    }

    void End() override { m_pixels = {}; }

private:
    [[nodiscard]] bool IsInvisible() const
    {
        size_t at = 3;
        while (at < m_pixels.size() && m_pixels[at] == 0)
            at += 4;
        return at >= m_pixels.size();
    }

    bool ReadColours(uint32_t first, uint32_t count, uint32_t bits)
    {
        const auto stored = m_input.Read(m_bitmap.pixelsAt, uint64_t(count) * bits / 8);
        if (count == 0 || first + count > 256 || bits < 16 || bits > 32 || stored.size() < size_t(count) * bits / 8)
            return false;
        Bitmap row;
        row.width = count;
        row.bits = bits;
        if (bits == 16)
            row.masks = s_fiveBits;
        std::vector<uint8_t> colours(size_t(count) * 3);
        row.ConvertRow(stored.data(), colours.data());
        for (uint32_t i = 0; i < count; ++i)
            std::memcpy(&m_bitmap.colours[first + i], &colours[size_t(i) * 3], 3);
        return true;
    }

    // Each packet has its count, and one pixel for all or so many of them.
    [[nodiscard]] std::vector<uint8_t> Unpack(const std::vector<uint8_t>& packed, uint64_t bytes) const
    {
        const size_t pixel = m_bitmap.bits / 8;
        std::vector<uint8_t> pixels;
        pixels.reserve(bytes);
        for (size_t at = 0; at < packed.size() && pixels.size() < bytes;) {
            const bool isRun = packed[at] & 128;
            const size_t count = (packed[at] & 127U) + 1, length = isRun ? pixel : count * pixel;
            if (++at + length > packed.size())
                break;
            for (size_t i = 0; i < (isRun ? count : 1); ++i)
                pixels.insert(pixels.end(), &packed[at], &packed[at] + length);
            at += length;
        }
        return pixels;
    }

    CInput m_input;
    Bitmap m_bitmap;
    std::vector<uint8_t> m_pixels; // as they are stored
    uint32_t m_row = 0;
    bool m_isPacked = false, m_isWhole = true;
};

} // namespace

const CodecReader TgaReader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('T', 'G', 'A', 0),
        .name = "TGA",
        .description = "Targa",
        .extensions = "tga\0",
        .colour = 0x8C8C8C,
        .blobs = 0,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t>) { return 0; },
    .open = OpenDecoder<CTgaDecoder>,
};

} // namespace orv
