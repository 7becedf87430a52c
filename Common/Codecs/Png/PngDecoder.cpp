#include "Common/Codecs/Png/PngDecoder.h"

#include "Common/Codecs/CErrorExit.h"
#include "Common/Codecs/CMetaBlobs.h"

#include <png.h>

#include <algorithm>
#include <cstring>

namespace orv {

namespace {

constexpr size_t ReadSize = 64 << 10;

class CPngLibrary : public CErrorExit {
public:
    explicit CPngLibrary(const CInput& input)
        : m_input(input)
        , m_buffer(ReadSize)
    {
        png = png_create_read_struct(
            PNG_LIBPNG_VER_STRING, this,
            [](png_structp library, png_const_charp) {
                static_cast<CPngLibrary*>(png_get_error_ptr(library))->Leave(ORV_E_DAMAGED);
            },
            [](png_structp, png_const_charp) {});
        if (!png)
            throw std::bad_alloc();
        info = png_create_info_struct(png);
        png_set_read_fn(png, this, [](png_structp library, png_bytep to, size_t count) {
            static_cast<CPngLibrary*>(png_get_io_ptr(library))->Read(to, count);
        });
        png_set_user_limits(png, 262'000, 262'000);
        png_set_chunk_malloc_max(png, 64 << 20);
        png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, 0);
        // Texts are read as metadata; the library would make room for whatever length they claim.
        constexpr png_byte texts[] = "tEXt\0zTXt\0iTXt";
        png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, texts, 3);
    }
    ~CPngLibrary() { png_destroy_read_struct(&png, &info, nullptr); }
    CPngLibrary(const CPngLibrary&) = delete;
    CPngLibrary& operator=(const CPngLibrary&) = delete;

    png_structp png = nullptr;
    png_infop info = nullptr;

private:
    void Read(uint8_t* to, size_t count)
    {
        while (count > 0) {
            if (m_used == m_filled) {
                m_filled = m_input.ReadAt(m_position, m_buffer.data(), m_buffer.size());
                m_position += m_filled;
                m_used = 0;
                if (m_filled == 0)
                    Leave(ORV_E_DAMAGED); // cut off
            }
            const size_t part = std::min(count, m_filled - m_used);
            std::memcpy(to, m_buffer.data() + m_used, part);
            m_used += part;
            to += part;
            count -= part;
        }
    }

    const CInput& m_input;
    std::vector<uint8_t> m_buffer;
    uint64_t m_position = 0;
    size_t m_used = 0, m_filled = 0;
};

class CPngDecoder : public CDecoder {
public:
    explicit CPngDecoder(const CInput& input)
        : m_input(input)
        , m_blobs(input, AllPictureBlobs)
    {
    }

    int ReadHeader()
    {
        CPngLibrary library(m_input);
        const int result = library.Run([&] { png_read_info(library.png, library.info); });
        if (result != ORV_OK)
            return result;
        m_width = png_get_image_width(library.png, library.info);
        m_height = png_get_image_height(library.png, library.info);
        m_bits = png_get_bit_depth(library.png, library.info);
        m_colour = png_get_color_type(library.png, library.info);
        m_channels = png_get_channels(library.png, library.info);
        m_dpi = {
            png_get_x_pixels_per_inch(library.png, library.info), png_get_y_pixels_per_inch(library.png, library.info)};
        m_transparent = m_colour & PNG_COLOR_MASK_ALPHA || png_get_valid(library.png, library.info, PNG_INFO_tRNS);
        return ORV_OK;
    }

    int GetPageInfo(uint32_t /*page*/, orv_page_info& info) override
    {
        info.flags = m_colour & PNG_COLOR_MASK_COLOR ? 0 : 2;
        info.width = m_width;
        info.height = m_height;
        info.bits = m_bits;
        info.samples = m_channels;
        info.orientation = m_blobs.Orientation();
        info.blobs = m_blobs.Kinds();
        info.dpi_x = m_dpi.first;
        info.dpi_y = m_dpi.second;
        return ORV_OK;
    }

    int GetBlobs(uint32_t /*page*/, uint32_t kinds, const BlobSink& sink) override { return m_blobs.Send(kinds, sink); }

    int Begin(const orv_decode& what, orv_frame& frame) override;
    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override;
    void End() override { m_library.reset(); }

private:
    CInput m_input;
    CMetaBlobs m_blobs;
    std::pair<uint32_t, uint32_t> m_dpi;
    uint32_t m_width = 0, m_height = 0, m_bits = 0, m_channels = 0;
    int m_colour = 0;
    bool m_transparent = false;

    std::unique_ptr<CPngLibrary> m_library; // while a decode runs
    int m_passes = 1;
    uint32_t m_row = 0;
    orv_progress m_progress{};
};

int CPngDecoder::Begin(const orv_decode& what, orv_frame& frame)
{
    m_library = std::make_unique<CPngLibrary>(m_input);
    m_progress = what.progress;
    m_row = 0;
    const png_structp png = m_library->png;
    const png_infop info = m_library->info;
    const bool deep = m_bits == 16 && what.flags & ORV_D_DEEP;
    const bool gray = !(m_colour & PNG_COLOR_MASK_COLOR) && !m_transparent;

    frame.width = m_width;
    frame.height = m_height;
    frame.format = deep ? (gray ? PixelCode::Gray16 : PixelCode::RGBA64)
        : gray          ? PixelCode::Gray8
        : m_transparent ? PixelCode::BGRA32
                        : PixelCode::BGR24;
    return m_library->Run([&] {
        png_read_info(png, info);
        png_set_expand(png);
        if (!gray)
            png_set_gray_to_rgb(png);
        if (deep) {
            png_set_swap(png);
            if (!gray && !m_transparent)
                png_set_add_alpha(png, 0xFFFF, PNG_FILLER_AFTER);
        } else {
            png_set_scale_16(png);
            if (!gray)
                png_set_bgr(png);
        }
        m_passes = png_set_interlace_handling(png);
        frame.flags = m_passes > 1 ? 1 : 0; // each pass goes over all rows
        png_read_update_info(png, info);
    });
}

int CPngDecoder::Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done)
{
    if (!m_library)
        return ORV_E_STATE;
    const uint32_t rows = std::min(count, m_height - m_row);
    const int result = m_library->Run([&] {
        for (int pass = 0; pass < m_passes; ++pass)
            for (uint32_t i = 0; i < rows; ++i) {
                png_read_row(m_library->png, to + stride * int64_t(i), nullptr);
                if (pass == 0)
                    done = i + 1; // the first pass already gives a coarse picture
                if (i % 64 == 0 && m_progress.step && !m_progress.step(m_progress.ctx, m_row + i, m_height))
                    m_library->Leave(ORV_E_CANCELLED);
            }
    });
    m_row += done;
    return result;
}

} // namespace

const CodecReader PngReader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('P', 'N', 'G', 0),
        .name = "PNG",
        .description = "Portable Network Graphics",
        .extensions = "png\0",
        .colour = 0x50AA50,
        .blobs = AllPictureBlobs,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) { return int(head.size() > 8 && png_sig_cmp(head.data(), 0, 8) == 0); },
    .open = OpenDecoder<CPngDecoder>,
};

} // namespace orv
