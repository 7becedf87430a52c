#include "Common/Codecs/Gif/GifEncoder.h"

#include <gif_lib.h>

#include <algorithm>
#include <array>

namespace orv {

namespace {

struct GifOptions {
    EncodeOptions head;
    int32_t interlaced, transparent;
};
static_assert(sizeof(GifOptions) == 16);

constexpr orv_option s_options[]{
    {ORV_O_BOOL, offsetof(GifOptions, interlaced), "Interlaced", "Interlaced", 0, 1, 0, "", 0, 0},
    {ORV_O_BOOL, offsetof(GifOptions, transparent), "Transparent", "Keep transparency", 0, 1, 1, "", 0, 0},
};
constexpr uint32_t s_pixelFormats[]{PixelCode::Palette8, PixelCode::Gray8};

class CGifEncoder : public CEncoder {
public:
    explicit CGifEncoder(const orv_output& output)
        : m_writer(output)
    {
        int error = 0;
        m_gif = EGifOpen(
            this,
            [](GifFileType* gif, const GifByteType* from, int count) {
                return static_cast<CGifEncoder*>(gif->UserData)->m_writer.Write(from, size_t(count)) ? count : 0;
            },
            &error);
        if (!m_gif)
            throw std::bad_alloc();
        EGifSetGifVersion(m_gif, true);
    }
    ~CGifEncoder() override { (void)Finish(); }
    CGifEncoder(const CGifEncoder&) = delete;
    CGifEncoder& operator=(const CGifEncoder&) = delete;

    int WritePage(const orv_page& page, const void* block, const orv_progress& progress) override
    {
        if (page.width > 65535 || page.height > 65535)
            return ORV_E_UNSUPPORTED;
        const auto options = ReadOptions<GifOptions>(block, s_options);
        std::array<GifColorType, 256> colours{};
        int transparent = NO_TRANSPARENT_COLOR;
        for (uint32_t i = 0; i < 256; ++i) {
            const uint32_t colour = i < page.colours ? page.palette[i]
                : page.format == PixelCode::Gray8    ? 0xFF000000 | i * 0x010101
                                                     : 0xFF000000;
            colours[i] = {uint8_t(colour >> 16), uint8_t(colour >> 8), uint8_t(colour)};
            if (options.transparent && page.flags & 1 && colour >> 24 == 0)
                transparent = int(i);
        }
        const std::unique_ptr<ColorMapObject, decltype(&GifFreeMapObject)> map(
            GifMakeMapObject(256, colours.data()), GifFreeMapObject);
        if (!std::exchange(m_hasPage, true) && !WriteHead(page))
            return ORV_E_SPACE;
        if (page.delay_ms || transparent != NO_TRANSPARENT_COLOR) {
            const GraphicsControlBlock control{DISPOSE_BACKGROUND, false, int(page.delay_ms / 10), transparent};
            std::array<GifByteType, 4> bytes{};
            EGifGCBToExtension(&control, bytes.data());
            if (EGifPutExtension(m_gif, GRAPHICS_EXT_FUNC_CODE, int(bytes.size()), bytes.data()) != GIF_OK)
                return ORV_E_SPACE;
        }
        if (EGifPutImageDesc(m_gif, 0, 0, int(page.width), int(page.height), options.interlaced != 0, map.get())
            != GIF_OK)
            return ORV_E_SPACE;
        return WritePixels(page, options.interlaced != 0, progress);
    }

    int Finish() override
    {
        int error = 0;
        return !m_gif || EGifCloseFile(std::exchange(m_gif, nullptr), &error) == GIF_OK ? ORV_OK : ORV_E_SPACE;
    }

private:
    bool WriteHead(const orv_page& first)
    {
        if (EGifPutScreenDesc(m_gif, int(first.width), int(first.height), 8, 0, nullptr) != GIF_OK)
            return false;
        if (!first.delay_ms || first.loops == 1)
            return true;
        const uint32_t repeats = std::min(first.loops ? first.loops - 1 : 0, 65535U);
        const GifByteType count[]{1, GifByteType(repeats), GifByteType(repeats >> 8)};
        return EGifPutExtensionLeader(m_gif, APPLICATION_EXT_FUNC_CODE) == GIF_OK
            && EGifPutExtensionBlock(m_gif, 11, "NETSCAPE2.0") == GIF_OK
            && EGifPutExtensionBlock(m_gif, sizeof count, count) == GIF_OK && EGifPutExtensionTrailer(m_gif) == GIF_OK;
    }

    int WritePixels(const orv_page& page, bool interlaced, const orv_progress& progress)
    {
        constexpr uint32_t starts[]{0, 4, 2, 1}, steps[]{8, 8, 4, 2};
        uint32_t done = 0;
        std::vector<GifPixelType> row(page.width); // the library masks it in place
        for (int pass = 0; pass < (interlaced ? 4 : 1); ++pass)
            for (uint32_t y = interlaced ? starts[pass] : 0; y < page.height; y += interlaced ? steps[pass] : 1) {
                std::memcpy(
                    row.data(), static_cast<const uint8_t*>(page.pixels) + page.stride * int64_t(y), page.width);
                if (EGifPutLine(m_gif, row.data(), int(page.width)) != GIF_OK)
                    return ORV_E_SPACE;
                if (++done % 64 == 0 && progress.step && !progress.step(progress.ctx, done, page.height))
                    return ORV_E_CANCELLED;
            }
        return ORV_OK;
    }

    CWriter m_writer;
    GifFileType* m_gif = nullptr;
    bool m_hasPage = false;
};

} // namespace

const CodecWriter GifWriter = {
    .format = {
        .flags = ORV_F_HAS_OPTIONS | ORV_F_MULTIPAGE,
        .code = ORV_CODE('G', 'I', 'F', 0),
        .name = "GIF",
        .description = "Graphics Interchange Format",
        .extensions = "gif\0",
        .colour = -1,
        .blobs = 0,
        .native_blobs = 0,
    },
    .options = s_options,
    .pixelFormats = s_pixelFormats,
    .optionsSize = sizeof(GifOptions),
    .start = [](const orv_output& out, std::unique_ptr<CEncoder>& encoder) {
        encoder = std::make_unique<CGifEncoder>(out);
        return int(ORV_OK);
    },
};

} // namespace orv
