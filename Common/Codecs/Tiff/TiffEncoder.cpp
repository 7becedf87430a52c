#include "Common/Codecs/Tiff/TiffEncoder.h"

#include "Common/Codecs/Tiff/CTiffFile.h"
#include "Common/MetadataBlocks/CTiffJoiner.h"

#include <algorithm>
#include <optional>

namespace orv {

namespace {

struct TiffOptions {
    EncodeOptions head;
    int32_t compression, jpegQuality;
};
static_assert(sizeof(TiffOptions) == 16);

constexpr orv_option s_options[]{
    {ORV_O_CHOICE, offsetof(TiffOptions, compression), "Compression", "Compression", 0, 4, 1,
        "None\0"
        "LZW\0"
        "Deflate\0"
        "JPEG\0"
        "Fax (black and white)\0",
        0, 0},
    {ORV_O_INT, offsetof(TiffOptions, jpegQuality), "Quality", "JPEG quality", 1, 100, 90, "",
        offsetof(TiffOptions, compression), 3},
};
constexpr uint32_t s_pixelFormats[]{PixelCode::BGR24, PixelCode::BGRA32, PixelCode::RGBA64, PixelCode::Gray8,
    PixelCode::Gray16, PixelCode::Palette1, PixelCode::Palette4, PixelCode::Palette8};
constexpr std::array<uint16_t, 5> s_compressions{
    COMPRESSION_NONE, COMPRESSION_LZW, COMPRESSION_ADOBE_DEFLATE, COMPRESSION_JPEG, COMPRESSION_CCITTFAX4};

class CTiffEncoder : public CEncoder {
public:
    explicit CTiffEncoder(const orv_output& output)
        : m_output(output)
    {
    }

    int WritePage(const orv_page& page, const void* block, const orv_progress& progress) override
    {
        if (m_joiner)
            return ORV_E_STATE;
        TIFF* tiff = (m_file ? *m_file : m_file.emplace(m_output)).Get();
        if (!tiff)
            return ORV_E_SPACE;
        const auto options = ReadOptions<TiffOptions>(block, s_options);
        const bool gray = page.format == PixelCode::Gray8 || page.format == PixelCode::Gray16 || IsBlackAndWhite(page);
        const bool deep = page.format == PixelCode::RGBA64 || page.format == PixelCode::Gray16;
        const uint32_t indexBits = PaletteBits(page);
        const bool hasAlpha = (page.format == PixelCode::BGRA32 || page.format == PixelCode::RGBA64) && page.flags & 1;
        uint16_t compression = s_compressions[size_t(options.compression)];
        const bool bilevel = compression == COMPRESSION_CCITTFAX4 && gray && !deep;
        if ((compression == COMPRESSION_JPEG && (deep || hasAlpha || indexBits))
            || (compression == COMPRESSION_CCITTFAX4 && !bilevel))
            compression = COMPRESSION_LZW; // what these can't hold
        const uint16_t samples = gray || indexBits ? 1 : hasAlpha ? 4 : 3;

        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, page.width);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, page.height);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, indexBits ? indexBits : bilevel ? 1 : deep ? 16 : 8);
        TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, samples);
        TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        TIFFSetField(tiff, TIFFTAG_COMPRESSION, compression);
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC,
            compression == COMPRESSION_JPEG && !gray ? PHOTOMETRIC_YCBCR
                : gray                               ? PHOTOMETRIC_MINISBLACK
                : indexBits                          ? PHOTOMETRIC_PALETTE
                                                     : PHOTOMETRIC_RGB);
        TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
        if (compression == COMPRESSION_JPEG) {
            TIFFSetField(tiff, TIFFTAG_JPEGQUALITY, options.jpegQuality);
            TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        }
        if (indexBits && !gray)
            SetPalette(tiff, page);
        if (!indexBits && (compression == COMPRESSION_LZW || compression == COMPRESSION_ADOBE_DEFLATE))
            TIFFSetField(tiff, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
        if (compression == COMPRESSION_ADOBE_DEFLATE)
            TIFFSetField(tiff, TIFFTAG_ZIPQUALITY, 4);
        if (hasAlpha) {
            const uint16_t straight = EXTRASAMPLE_UNASSALPHA;
            TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &straight);
        }
        if (page.dpi_x && page.dpi_y) {
            TIFFSetField(tiff, TIFFTAG_XRESOLUTION, float(page.dpi_x));
            TIFFSetField(tiff, TIFFTAG_YRESOLUTION, float(page.dpi_y));
            TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
        }
        TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff, 0));

        std::vector<uint8_t> row(size_t(TIFFScanlineSize(tiff)));
        for (uint32_t y = 0; y < page.height; ++y) {
            MakeRow(page, y, samples, bilevel, row.data());
            if (TIFFWriteScanline(tiff, row.data(), y) != 1)
                return ORV_E_SPACE;
            if (y % 64 == 0 && progress.step && !progress.step(progress.ctx, y, page.height))
                return ORV_E_CANCELLED;
        }
        return TIFFWriteDirectory(tiff) ? ORV_OK : ORV_E_SPACE;
    }

    int CopyPage(const CInput& input, uint32_t page, const orv_progress& progress) override
    {
        if (m_file)
            return ORV_E_STATE;
        if (!m_joiner)
            m_joiner.emplace(SinkOf(m_output));
        const auto goOn = [&progress](uint64_t done, uint64_t total) {
            return !progress.step || progress.step(progress.ctx, uint32_t(done >> 10), uint32_t(total >> 10));
        };
        return ResultOfWriting(m_joiner->AddPage(input.Source(), page, {goOn}));
    }

    int Finish() override
    {
        return m_file ? (m_file->Close() ? ORV_OK : ORV_E_SPACE) : m_joiner ? ORV_OK : ORV_E_STATE;
    }

private:
    static void SetPalette(TIFF* tiff, const orv_page& page)
    {
        uint16_t levels[3][256] = {};
        for (uint32_t i = 0; i < page.colours; ++i)
            for (int channel = 0; channel < 3; ++channel)
                levels[channel][i] = uint16_t(uint8_t(page.palette[i] >> (16 - 8 * channel)) * 257);
        TIFFSetField(tiff, TIFFTAG_COLORMAP, levels[0], levels[1], levels[2]);
    }

    static void MakeRow(const orv_page& page, uint32_t y, uint32_t samples, bool bilevel, uint8_t* to)
    {
        const uint8_t* from = static_cast<const uint8_t*>(page.pixels) + page.stride * int64_t(y);
        if (PaletteBits(page)) {
            std::memcpy(to, from, (size_t(page.width) * PaletteBits(page) + 7) / 8);
        } else if (bilevel) {
            std::fill_n(to, (page.width + 7) / 8, uint8_t(0));
            for (uint32_t x = 0; x < page.width; ++x)
                to[x / 8] |= uint8_t((from[x] >= 128) << (7 - x % 8));
        } else if (page.format == PixelCode::Gray8 || page.format == PixelCode::Gray16)
            std::memcpy(to, from, size_t(page.width) * (page.format == PixelCode::Gray16 ? 2 : 1));
        else if (page.format == PixelCode::RGBA64)
            for (uint32_t x = 0; x < page.width; ++x, from += 8, to += 2 * samples)
                std::memcpy(to, from, 2 * samples);
        else
            for (uint32_t x = 0; x < page.width; ++x, from += page.format == PixelCode::BGR24 ? 3 : 4, to += samples) {
                to[0] = from[2];
                to[1] = from[1];
                to[2] = from[0];
                if (samples == 4)
                    to[3] = from[3];
            }
    }

    orv_output m_output;
    std::optional<CTiffFile> m_file; // one of these two writes
    std::optional<CTiffJoiner> m_joiner;
};

} // namespace

const CodecWriter TiffWriter = {
    .format = {
        .flags = ORV_F_HAS_OPTIONS | ORV_F_MULTIPAGE | ORV_F_COPIES_PAGES,
        .code = ORV_CODE('T', 'I', 'F', 'F'),
        .name = "TIFF",
        .description = "Tagged Image File Format",
        .extensions = "tif\0tiff\0",
        .colour = -1,
        .blobs = AllWrittenBlobs & ~(1U << ORV_BLOB_TEXT),
        .native_blobs = AllWrittenBlobs & ~(1U << ORV_BLOB_TEXT),
    },
    .options = s_options,
    .pixelFormats = s_pixelFormats,
    .optionsSize = sizeof(TiffOptions),
    .start = [](const orv_output& out, std::unique_ptr<CEncoder>& encoder) {
        encoder = std::make_unique<CTiffEncoder>(out);
        return int(ORV_OK);
    },
    .transform = TurnTiff,
    .narrowFormats = [](const void* block) -> std::span<const uint32_t> {
        static constexpr uint32_t fax[]{72}, jpeg[]{40, 72};
        const uint16_t compression = s_compressions[size_t(ReadOptions<TiffOptions>(block, s_options).compression)];
        if (compression == COMPRESSION_CCITTFAX4)
            return fax;
        return compression == COMPRESSION_JPEG ? jpeg : std::span<const uint32_t>();
    },
};

} // namespace orv
