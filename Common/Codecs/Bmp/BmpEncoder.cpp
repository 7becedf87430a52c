#include "Common/Codecs/Bmp/BmpEncoder.h"

#include <algorithm>

namespace orv {

namespace {

constexpr uint32_t s_pixelFormats[]{
    PixelCode::BGR24, PixelCode::Gray8, PixelCode::Palette1, PixelCode::Palette4, PixelCode::Palette8};

void Put(std::vector<uint8_t>& bytes, uint32_t value, int count)
{
    for (int i = 0; i < count; ++i)
        bytes.push_back(uint8_t(value >> 8 * i));
}

class CBmpEncoder : public CEncoder {
public:
    explicit CBmpEncoder(const orv_output& output)
        : m_writer(output)
    {
    }

    int WritePage(const orv_page& page, const void* /*options*/, const orv_progress& progress) override
    {
        if (std::exchange(m_hasPage, true))
            return ORV_E_UNSUPPORTED;
        const bool gray = page.format == PixelCode::Gray8;
        const uint32_t bits = gray ? 8
            : PaletteBits(page)    ? PaletteBits(page)
                                   : 24,
                       colours = bits < 24 ? 1U << bits : 0;
        const size_t bytes = (size_t(page.width) * bits + 7) / 8;
        std::vector<uint8_t> row((bytes + 3) / 4 * 4);
        const uint64_t pixels = uint64_t(row.size()) * page.height;
        const uint32_t start = 54 + 4 * colours;
        if (start + pixels > UINT32_MAX)
            return ORV_E_UNSUPPORTED;

        std::vector<uint8_t> header{'B', 'M'};
        Put(header, uint32_t(start + pixels), 4);
        Put(header, 0, 4);
        Put(header, start, 4);
        Put(header, 40, 4);
        Put(header, page.width, 4);
        Put(header, page.height, 4);
        Put(header, 1, 2);
        Put(header, bits, 2);
        Put(header, 0, 4);
        Put(header, uint32_t(pixels), 4);
        Put(header, uint32_t(page.dpi_x / 0.0254 + 0.5), 4);
        Put(header, uint32_t(page.dpi_y / 0.0254 + 0.5), 4);
        Put(header, 0, 4); // all colours are used
        Put(header, 0, 4); // and all are important
        for (uint32_t i = 0; i < colours; ++i)
            Put(header, gray ? i * 0x010101 : page.palette[i] & 0xFFFFFF, 4);
        if (!m_writer.Write(header.data(), header.size()))
            return ORV_E_SPACE;

        for (uint32_t y = page.height; y-- > 0;) {
            std::memcpy(row.data(), static_cast<const uint8_t*>(page.pixels) + page.stride * int64_t(y), bytes);
            if (!m_writer.Write(row.data(), row.size()))
                return ORV_E_SPACE;
            if (y % 64 == 0 && progress.step && !progress.step(progress.ctx, page.height - y, page.height))
                return ORV_E_CANCELLED;
        }
        return ORV_OK;
    }

private:
    CWriter m_writer;
    bool m_hasPage = false;
};

} // namespace

const CodecWriter BmpWriter = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('B', 'M', 'P', 0),
        .name = "BMP",
        .description = "Bitmap",
        .extensions = "bmp\0dib\0",
        .colour = -1,
        .blobs = 0,
        .native_blobs = 0,
    },
    .options = {},
    .pixelFormats = s_pixelFormats,
    .optionsSize = 0,
    .start = [](const orv_output& out, std::unique_ptr<CEncoder>& encoder) {
        encoder = std::make_unique<CBmpEncoder>(out);
        return int(ORV_OK);
    },
};

} // namespace orv
