#include "Common/Codecs/Bmp/BmpDecoder.h"

#include "Common/Codecs/Bmp/Bitmap.h"

#include <algorithm>

namespace orv {

namespace {

constexpr uint64_t FileHeader = 14;

class CBmpDecoder : public CDecoder {
public:
    explicit CBmpDecoder(const CInput& input)
        : m_input(input)
    {
    }

    int ReadHeader()
    {
        const int result = ReadBitmapHeader(m_input, FileHeader, m_bitmap);
        const auto offset = m_input.Read(10, 4);
        if (offset.size() == 4) {
            const uint64_t at = uint64_t(offset[0]) | uint64_t(offset[1]) << 8 | uint64_t(offset[2]) << 16
                | uint64_t(offset[3]) << 24;
            if (at > FileHeader)
                m_bitmap.pixelsAt = at;
        }
        return result;
    }

    int GetPageInfo(uint32_t /*page*/, orv_page_info& info) override
    {
        info.width = m_bitmap.width;
        info.height = m_bitmap.height;
        info.bits = std::min(m_bitmap.bits, 8U);
        info.samples = std::max(m_bitmap.bits / 8, 1U);
        info.dpi_x = m_bitmap.dpiX;
        info.dpi_y = m_bitmap.dpiY;
        return ORV_OK;
    }

    int Begin(const orv_decode& /*what*/, orv_frame& frame) override
    {
        m_row = 0;
        m_whole = true;
        m_indexes.clear();
        if (m_bitmap.IsRunLength()) {
            if (!FitsInMemory(uint64_t(m_bitmap.width) * m_bitmap.height))
                return ORV_E_MEMORY;
            m_indexes = m_bitmap.Unpack(m_input.Read(m_bitmap.pixelsAt, m_input.Size()), m_whole);
            m_unpacked = m_bitmap;
            m_unpacked.bits = 8;
        }
        frame.width = m_bitmap.width;
        frame.height = m_bitmap.height;
        frame.format = m_bitmap.HasAlpha() ? PixelCode::BGRA32 : PixelCode::BGR24;
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override
    {
        count = std::min(count, m_bitmap.height - m_row);
        if (!m_indexes.empty()) {
            for (; done < count; ++done, ++m_row)
                m_unpacked.ConvertRow(
                    m_indexes.data() + size_t(StoredRow(m_row)) * m_bitmap.width, to + stride * int64_t(done));
            return m_row == m_bitmap.height && !m_whole ? ORV_E_DAMAGED : ORV_OK;
        }

        // A band at a time; in most files the top row is the last one.
        const auto bytes = size_t(m_bitmap.Stride());
        const uint32_t band = m_bitmap.topDown ? m_row : StoredRow(m_row + count - 1);
        auto rows = m_input.Read(m_bitmap.pixelsAt + uint64_t(band) * bytes, uint64_t(count) * bytes);
        const bool whole = rows.size() == count * bytes;
        rows.resize(count * bytes); // cut files: the rest is black
        for (; done < count; ++done, ++m_row)
            m_bitmap.ConvertRow(rows.data() + (StoredRow(m_row) - band) * bytes, to + stride * int64_t(done));
        m_whole = m_whole && whole;
        return m_row == m_bitmap.height && !m_whole ? ORV_E_DAMAGED : ORV_OK;
    }

private:
    [[nodiscard]] uint32_t StoredRow(uint32_t row) const { return m_bitmap.topDown ? row : m_bitmap.height - 1 - row; }

    CInput m_input;
    Bitmap m_bitmap, m_unpacked;
    std::vector<uint8_t> m_indexes; // of run-length files
    uint32_t m_row = 0;
    bool m_whole = true;
};

} // namespace

const CodecReader BmpReader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('B', 'M', 'P', 0),
        .name = "BMP",
        .description = "Bitmap",
        .extensions = "bmp\0dib\0",
        .colour = 0x8C8C8C,
        .blobs = 0,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) {
        // The size of the second header follows the first, and two letters alone begin many texts.
        return int(head.size() > 18 && head[0] == 'B' && head[1] == 'M' && (head[14] == 12 || head[14] >= 40) && head[16] == 0);
    },
    .open = OpenDecoder<CBmpDecoder>,
};

} // namespace orv
