#include "Common/Codecs/Png/PngEncoder.h"

#include "Common/Codecs/CErrorExit.h"

#include <png.h>

namespace orv {

namespace {

struct PngOptions {
    EncodeOptions head;
    int32_t interlaced;
};
static_assert(sizeof(PngOptions) == 12);

constexpr orv_option s_options[]{
    {ORV_O_BOOL, offsetof(PngOptions, interlaced), "Interlaced", "Interlaced", 0, 1, 0, "", 0, 0},
};
constexpr uint32_t s_pixelFormats[]{PixelCode::BGR24, PixelCode::BGRA32, PixelCode::RGBA64, PixelCode::Gray8,
    PixelCode::Gray16, PixelCode::Palette1, PixelCode::Palette4, PixelCode::Palette8};

class CPngEncoder
    : public CEncoder
    , private CErrorExit {
public:
    explicit CPngEncoder(const orv_output& output)
        : m_writer(output)
    {
        m_png = png_create_write_struct(
            PNG_LIBPNG_VER_STRING, this,
            [](png_structp library, png_const_charp) {
                static_cast<CPngEncoder*>(png_get_error_ptr(library))->Leave(ORV_E_FAIL);
            },
            [](png_structp, png_const_charp) {});
        if (!m_png)
            throw std::bad_alloc();
        m_info = png_create_info_struct(m_png);
        png_set_write_fn(
            m_png, this,
            [](png_structp library, png_bytep from, size_t count) {
                auto& self = *static_cast<CPngEncoder*>(png_get_io_ptr(library));
                if (!self.m_writer.Write(from, count))
                    self.Leave(ORV_E_SPACE);
            },
            [](png_structp) {});
    }
    ~CPngEncoder() override { png_destroy_write_struct(&m_png, &m_info); }
    CPngEncoder(const CPngEncoder&) = delete;
    CPngEncoder& operator=(const CPngEncoder&) = delete;

    int WritePage(const orv_page& page, const void* block, const orv_progress& progress) override
    {
        if (std::exchange(m_hasPage, true))
            return ORV_E_UNSUPPORTED;
        const auto options = ReadOptions<PngOptions>(block, s_options);
        const bool gray = page.format == PixelCode::Gray8 || page.format == PixelCode::Gray16 || IsBlackAndWhite(page);
        const bool deep = page.format == PixelCode::RGBA64 || page.format == PixelCode::Gray16;
        const int indexBits = int(PaletteBits(page));
        const bool hasAlpha = (page.format == PixelCode::BGRA32 || page.format == PixelCode::RGBA64) && page.flags & 1;
        return Run([&] {
            // Three times as fast as the library's own choice, for a file that is 3 % larger.
            png_set_compression_level(m_png, 1);
            png_set_filter(m_png, 0, PNG_FILTER_SUB);
            png_set_compression_buffer_size(m_png, 256 << 10);
            png_set_IHDR(m_png, m_info, page.width, page.height,
                indexBits  ? indexBits
                    : deep ? 16
                           : 8,
                gray            ? PNG_COLOR_TYPE_GRAY
                    : indexBits ? PNG_COLOR_TYPE_PALETTE
                    : hasAlpha  ? PNG_COLOR_TYPE_RGBA
                                : PNG_COLOR_TYPE_RGB,
                options.interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
                PNG_FILTER_TYPE_DEFAULT);
            if (page.dpi_x && page.dpi_y)
                png_set_pHYs(m_png, m_info, Metre(page.dpi_x), Metre(page.dpi_y), PNG_RESOLUTION_METER);
            if (indexBits && !gray)
                SetPalette(page);
            png_write_info(m_png, m_info);
            if (!deep && !gray && !indexBits)
                png_set_bgr(m_png);
            if (deep)
                png_set_swap(m_png);
            if (!hasAlpha && (page.format == PixelCode::BGRA32 || page.format == PixelCode::RGBA64))
                png_set_filler(m_png, 0, PNG_FILLER_AFTER);
            const int passes = png_set_interlace_handling(m_png);
            for (int pass = 0; pass < passes; ++pass)
                for (uint32_t y = 0; y < page.height; ++y) {
                    png_write_row(m_png, static_cast<const uint8_t*>(page.pixels) + page.stride * int64_t(y));
                    if (y % 64 == 0 && progress.step
                        && !progress.step(
                            progress.ctx, uint32_t(pass) * page.height + y, uint32_t(passes) * page.height))
                        Leave(ORV_E_CANCELLED);
                }
            png_write_end(m_png, m_info);
        });
    }

private:
    void SetPalette(const orv_page& page)
    {
        png_color colours[256];
        png_byte alphas[256];
        for (uint32_t i = 0; i < page.colours; ++i) {
            colours[i] = {png_byte(page.palette[i] >> 16), png_byte(page.palette[i] >> 8), png_byte(page.palette[i])};
            alphas[i] = png_byte(page.palette[i] >> 24);
        }
        png_set_PLTE(m_png, m_info, colours, int(page.colours));
        if (page.flags & 1)
            png_set_tRNS(m_png, m_info, alphas, int(page.colours), nullptr);
    }

    static uint32_t Metre(uint32_t dpi) { return uint32_t(dpi / 0.0254 + 0.5); }

    CWriter m_writer;
    png_structp m_png = nullptr;
    png_infop m_info = nullptr;
    bool m_hasPage = false;
};

} // namespace

const CodecWriter PngWriter = {
    .format = {
        .flags = ORV_F_HAS_OPTIONS,
        .code = ORV_CODE('P', 'N', 'G', 0),
        .name = "PNG",
        .description = "Portable Network Graphics",
        .extensions = "png\0",
        .colour = -1,
        .blobs = AllWrittenBlobs,
        .native_blobs = AllWrittenBlobs & ~(1U << ORV_BLOB_IPTC),
    },
    .options = s_options,
    .pixelFormats = s_pixelFormats,
    .optionsSize = sizeof(PngOptions),
    .start = [](const orv_output& out, std::unique_ptr<CEncoder>& encoder) {
        encoder = std::make_unique<CPngEncoder>(out);
        return int(ORV_OK);
    },
    .transform = TurnPng,
};

} // namespace orv
