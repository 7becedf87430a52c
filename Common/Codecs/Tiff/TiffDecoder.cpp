// Reads TIFF files: any number of pages, 8 and 16 bits, stripes and tiles, print colours.
#include "Common/Codecs/Tiff/TiffDecoder.h"

#include "Common/Codecs/CMetaBlobs.h"
#include "Common/Codecs/CToSrgb.h"
#include "Common/Codecs/Tiff/CTiffFile.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>
#include <utility>

namespace orv {

namespace {

constexpr size_t MaxPages = 10'000;

struct Directory {
    uint64_t offset = 0;
    uint32_t width = 0, height = 0, dpiX = 0, dpiY = 0;
    uint16_t bits = 1, samples = 1, photometric = 0, planes = 0, sampleFormat = 0, compression = 0, orientation = 1;
    int alpha = 0; // 0 none, 1 straight, 2 multiplied in

    [[nodiscard]] bool IsGray() const { return photometric <= PHOTOMETRIC_MINISBLACK; }
    [[nodiscard]] bool IsLab() const { return photometric == PHOTOMETRIC_CIELAB || photometric == PHOTOMETRIC_ICCLAB; }
    [[nodiscard]] bool IsCmyk() const { return photometric == PHOTOMETRIC_SEPARATED; }
    [[nodiscard]] bool IsFloat() const { return sampleFormat == SAMPLEFORMAT_IEEEFP; }

    // The samples as they are make pixels; all others go through the library's converter.
    [[nodiscard]] bool HasPlainSamples() const
    {
        const bool depth = IsFloat() ? bits == 32 : sampleFormat <= SAMPLEFORMAT_UINT && (bits == 8 || bits == 16);
        const bool rgb
            = photometric == PHOTOMETRIC_RGB || (photometric == PHOTOMETRIC_YCBCR && compression == COMPRESSION_JPEG);
        return depth && (IsGray() || ((rgb || IsLab()) && samples >= 3) || (IsCmyk() && samples >= 4 && !IsFloat()));
    }
};

uint32_t ReadResolution(const CTiffFile& file, uint32_t tag)
{
    const auto unit = file.Field<uint16_t>(TIFFTAG_RESOLUTIONUNIT);
    const double dpi = file.Field<float>(tag) * (unit == RESUNIT_CENTIMETER ? 2.54 : 1);
    return unit != RESUNIT_NONE && dpi >= 1 && dpi < 65535 ? uint32_t(dpi + 0.5) : 0;
}

Directory ReadDirectory(const CTiffFile& file)
{
    Directory page;
    page.offset = TIFFCurrentDirOffset(file.Get());
    page.dpiX = ReadResolution(file, TIFFTAG_XRESOLUTION);
    page.dpiY = ReadResolution(file, TIFFTAG_YRESOLUTION);
    TIFFGetField(file.Get(), TIFFTAG_IMAGEWIDTH, &page.width);
    TIFFGetField(file.Get(), TIFFTAG_IMAGELENGTH, &page.height);
    page.bits = file.Field<uint16_t>(TIFFTAG_BITSPERSAMPLE);
    page.samples = std::max<uint16_t>(file.Field<uint16_t>(TIFFTAG_SAMPLESPERPIXEL), 1);
    page.photometric = file.Field<uint16_t>(TIFFTAG_PHOTOMETRIC);
    page.planes = file.Field<uint16_t>(TIFFTAG_PLANARCONFIG);
    page.sampleFormat = file.Field<uint16_t>(TIFFTAG_SAMPLEFORMAT);
    page.compression = file.Field<uint16_t>(TIFFTAG_COMPRESSION);
    page.orientation = file.Field<uint16_t>(TIFFTAG_ORIENTATION);
    uint16_t extraCount = 0, *extra = nullptr;
    TIFFGetFieldDefaulted(file.Get(), TIFFTAG_EXTRASAMPLES, &extraCount, &extra);
    if (extraCount > 0 && page.samples == (page.IsGray() ? 2 : 4))
        page.alpha = extra[0] == EXTRASAMPLE_ASSOCALPHA ? 2 : extra[0] == EXTRASAMPLE_UNASSALPHA ? 1 : 0;
    return page;
}

// For the kind of file with long offsets, which our own reader of metadata doesn't know.
CMetaBlobs BlobsOfLibrary(const CTiffFile& file, const Directory& page)
{
    std::vector<MetaBlock> blocks;
    if (TIFFSetSubDirectory(file.Get(), page.offset))
        for (const auto& [tag, kind] :
            {std::pair<uint32_t, unsigned>(TIFFTAG_ICCPROFILE, kIcc), {TIFFTAG_XMLPACKET, kXmp}}) {
            uint32_t size = 0;
            const uint8_t* bytes = nullptr;
            if (TIFFGetField(file.Get(), tag, &size, &bytes) && bytes)
                blocks.push_back({kind, {bytes, bytes + size}});
        }
    return CMetaBlobs(std::move(blocks));
}

// Reads rows of samples: interleaved, in the order of the file, whatever way it cuts the picture into pieces.
class CSampleReader {
public:
    CSampleReader(const CTiffFile& file, const Directory& page)
        : m_tiff(file.Get())
        , m_page(page)
        , m_isTiled(TIFFIsTiled(m_tiff))
        , m_isPlanar(page.planes == PLANARCONFIG_SEPARATE && page.samples > 1)
        , m_pixelBytes(size_t(page.bits) / 8 * page.samples)
        , m_bandRows(m_isTiled ? file.Field<uint32_t>(TIFFTAG_TILELENGTH) : file.Field<uint32_t>(TIFFTAG_ROWSPERSTRIP))
    {
        m_bandRows = std::clamp<uint32_t>(m_bandRows, 1, page.height);
        m_row.resize(std::max<size_t>(size_t(TIFFScanlineSize(m_tiff)), m_pixelBytes * page.width));
    }

    [[nodiscard]] uint64_t Memory() const
    {
        return m_isTiled || m_isPlanar ? uint64_t(m_bandRows) * m_page.width * m_pixelBytes : m_row.size();
    }

    // Null when the file is damaged there.
    const uint8_t* Row(uint32_t y)
    {
        if (!m_isTiled && !m_isPlanar)
            return TIFFReadScanline(m_tiff, m_row.data(), y) == 1 ? m_row.data() : nullptr;
        if (m_band.empty() || y / m_bandRows != m_bandNumber) {
            m_bandNumber = y / m_bandRows;
            m_isBandWhole = ReadBand();
        }
        return m_isBandWhole ? m_band.data() + size_t(y % m_bandRows) * m_page.width * m_pixelBytes : nullptr;
    }

private:
    bool ReadBand()
    {
        m_band.assign(size_t(m_bandRows) * m_page.width * m_pixelBytes, 0);
        bool whole = true;
        for (uint16_t plane = 0; plane < (m_isPlanar ? m_page.samples : 1); ++plane)
            whole = (m_isTiled ? ReadTiles(plane) : ReadStrip(plane)) && whole;
        return whole;
    }

    bool ReadTiles(uint16_t plane)
    {
        uint32_t tileWidth = 0;
        TIFFGetField(m_tiff, TIFFTAG_TILEWIDTH, &tileWidth);
        m_piece.resize(size_t(TIFFTileSize(m_tiff)));
        bool whole = tileWidth > 0;
        for (uint32_t x = 0; whole && x < m_page.width; x += tileWidth) {
            whole = TIFFReadTile(m_tiff, m_piece.data(), x, m_bandNumber * m_bandRows, 0, plane) > 0;
            Place(plane, x, std::min(tileWidth, m_page.width - x), tileWidth);
        }
        return whole;
    }

    bool ReadStrip(uint16_t plane)
    {
        m_piece.resize(size_t(TIFFStripSize(m_tiff)));
        const auto strip = TIFFComputeStrip(m_tiff, m_bandNumber * m_bandRows, plane);
        const bool whole = TIFFReadEncodedStrip(m_tiff, strip, m_piece.data(), tmsize_t(m_piece.size())) > 0;
        Place(plane, 0, m_page.width, m_page.width);
        return whole;
    }

    void Place(uint16_t plane, uint32_t x, uint32_t width, uint32_t pieceWidth)
    {
        const size_t sample = m_page.bits / 8, pixel = m_isPlanar ? sample : m_pixelBytes;
        const size_t rows = std::min<size_t>(m_bandRows, m_piece.size() / (pixel * pieceWidth));
        for (size_t y = 0; y < rows; ++y) {
            const uint8_t* from = m_piece.data() + y * pieceWidth * pixel;
            uint8_t* to = m_band.data() + (y * m_page.width + x) * m_pixelBytes + plane * sample;
            if (!m_isPlanar)
                std::memcpy(to, from, width * pixel);
            else
                for (uint32_t i = 0; i < width; ++i, from += sample, to += m_pixelBytes)
                    std::memcpy(to, from, sample);
        }
    }

    TIFF* m_tiff;
    Directory m_page;
    bool m_isTiled, m_isPlanar;
    size_t m_pixelBytes;
    uint32_t m_bandRows, m_bandNumber = 0;
    bool m_isBandWhole = false;
    std::vector<uint8_t> m_row, m_band, m_piece;
};

// Turns samples into one of our pixel formats.
class CPixelMaker {
public:
    CPixelMaker(const Directory& page, bool deep, std::span<const uint8_t> profile)
        : m_page(page)
        , m_deep(deep && page.bits > 8 && !page.IsCmyk() && !page.IsLab())
    {
        if (page.IsCmyk())
            m_inks.emplace(InkColours::Cmyk, profile);
        else if (page.IsLab())
            m_inks.emplace(InkColours::Lab, profile);
    }

    [[nodiscard]] uint32_t Format() const
    {
        if (m_page.IsGray() && !m_page.alpha)
            return m_deep ? PixelCode::Gray16 : PixelCode::Gray8;
        return m_deep ? PixelCode::RGBA64 : m_page.alpha && !m_inks ? PixelCode::BGRA32 : PixelCode::BGR24;
    }

    void Make(const uint8_t* from, uint8_t* to)
    {
        const size_t count = size_t(m_page.width) * m_page.samples;
        if (m_deep) {
            m_words.resize(count);
            for (size_t i = 0; i < count; ++i)
                m_words[i] = Word(from, i);
            Arrange(m_words.data(), reinterpret_cast<uint16_t*>(to), 0, 2); // red first
            return;
        }
        if (m_page.bits != 8) {
            m_bytes.resize(count);
            for (size_t i = 0; i < count; ++i)
                m_bytes[i] = uint8_t(Word(from, i) / 257);
            from = m_bytes.data();
        }
        if (m_inks)
            MakeInks(from, to);
        else
            Arrange(from, to, 2, 0); // blue first
    }

private:
    [[nodiscard]] uint16_t Word(const uint8_t* from, size_t i) const
    {
        if (m_page.IsFloat()) {
            float value = 0;
            std::memcpy(&value, from + i * 4, 4);
            return uint16_t(std::lround(value > 0 ? std::min(value, 1.0F) * 65535 : 0));
        }
        uint16_t value = 0;
        std::memcpy(&value, from + i * 2, 2);
        return value;
    }

    template<typename Sample>
    void Arrange(const Sample* from, Sample* to, int red, int blue) const
    {
        constexpr Sample most = Sample(~Sample(0));
        const bool gray = m_page.IsGray(), inverted = m_page.photometric == PHOTOMETRIC_MINISWHITE;
        const bool isPlainGray = gray && !m_page.alpha;
        const bool hasAlpha = m_page.alpha || sizeof(Sample) == 2;
        for (uint32_t x = 0; x < m_page.width; ++x, from += m_page.samples) {
            if (isPlainGray) {
                *to++ = inverted ? Sample(most - from[0]) : from[0];
                continue;
            }
            const Sample alpha = m_page.alpha ? from[gray ? 1 : 3] : most;
            to[red] = Straight(from[0], alpha);
            to[1] = Straight(from[gray ? 0 : 1], alpha);
            to[blue] = Straight(from[gray ? 0 : 2], alpha);
            if (hasAlpha)
                to[3] = alpha;
            to += hasAlpha ? 4 : 3;
        }
    }

    template<typename Sample>
    [[nodiscard]] Sample Straight(Sample value, Sample alpha) const
    {
        if (m_page.alpha != 2 || alpha == 0)
            return value;
        constexpr uint32_t most = Sample(~Sample(0));
        return Sample(std::min((uint32_t(value) * most + alpha / 2) / alpha, most));
    }

    void MakeInks(const uint8_t* from, uint8_t* to)
    {
        const size_t inks = m_page.IsCmyk() ? 4 : 3;
        // Lab of the plain kind has signed colours.
        const uint8_t flip = m_page.photometric == PHOTOMETRIC_CIELAB ? 0x80 : 0;
        m_tight.resize(m_page.width * inks);
        for (uint32_t x = 0; x < m_page.width; ++x)
            for (size_t ink = 0; ink < inks; ++ink)
                m_tight[x * inks + ink] = from[x * m_page.samples + ink] ^ (ink > 0 ? flip : 0);
        m_inks->ConvertRow(m_tight.data(), to, m_page.width);
    }

    Directory m_page;
    bool m_deep;
    std::optional<CToSrgb> m_inks;
    std::vector<uint16_t> m_words;
    std::vector<uint8_t> m_bytes, m_tight;
};

// Everything unusual: one bit a pixel, palettes, fax, colours of video.
class CLibraryConverter {
public:
    explicit CLibraryConverter(TIFF* tiff)
    {
        char message[1024];
        m_isOpen = TIFFRGBAImageOK(tiff, message) && TIFFRGBAImageBegin(&m_image, tiff, 0, message);
        m_image.req_orientation = m_image.orientation; // the host turns
    }
    ~CLibraryConverter()
    {
        if (m_isOpen)
            TIFFRGBAImageEnd(&m_image);
    }
    CLibraryConverter(const CLibraryConverter&) = delete;
    CLibraryConverter& operator=(const CLibraryConverter&) = delete;

    [[nodiscard]] bool IsOpen() const { return m_isOpen; }

    bool Rows(uint32_t first, uint32_t count, uint8_t* to, int64_t stride)
    {
        m_pixels.assign(size_t(m_image.width) * count, 0);
        m_image.row_offset = int(first);
        const bool whole = TIFFRGBAImageGet(&m_image, m_pixels.data(), m_image.width, count);
        for (uint32_t y = 0; y < count; ++y, to += stride) {
            const uint32_t* from = m_pixels.data() + size_t(y) * m_image.width;
            for (uint32_t x = 0; x < m_image.width; ++x) {
                to[3 * x] = uint8_t(TIFFGetB(from[x]));
                to[3 * x + 1] = uint8_t(TIFFGetG(from[x]));
                to[3 * x + 2] = uint8_t(TIFFGetR(from[x]));
            }
        }
        return whole;
    }

private:
    TIFFRGBAImage m_image{};
    bool m_isOpen;
    std::vector<uint32_t> m_pixels;
};

class CTiffDecoder : public CDecoder {
public:
    explicit CTiffDecoder(const CInput& input)
        : m_input(input)
        , m_file(m_input)
    {
    }

    int ReadHeader()
    {
        if (!m_file.Get())
            return ORV_E_DAMAGED;
        do {
            const Directory page = ReadDirectory(m_file);
            if (page.width == 0 || page.height == 0)
                continue;
            const bool isSmallCopy = m_file.Field<uint32_t>(TIFFTAG_SUBFILETYPE) & FILETYPE_REDUCEDIMAGE;
            if (isSmallCopy && !m_pages.empty())
                m_pages.back().push_back(page);
            else
                m_pages.push_back({page});
        } while (m_pages.size() < MaxPages && TIFFReadDirectory(m_file.Get()));
        return m_pages.empty() ? ORV_E_DAMAGED : ORV_OK;
    }

    [[nodiscard]] uint32_t PageCount() const override { return uint32_t(m_pages.size()); }

    int GetPageInfo(uint32_t page, orv_page_info& info) override
    {
        const Directory& directory = m_pages[page][0];
        info.flags = directory.IsGray() ? 2 : 0;
        info.width = directory.width;
        info.height = directory.height;
        info.bits = directory.bits;
        info.samples = directory.samples;
        info.orientation = directory.orientation;
        info.blobs = KindsOf(page);
        info.dpi_x = directory.dpiX;
        info.dpi_y = directory.dpiY;
        return ORV_OK;
    }

    int GetBlobs(uint32_t page, uint32_t kinds, const BlobSink& sink) override
    {
        return BlobsOf(page).Send(kinds & KindsOf(page), sink);
    }

    int Begin(const orv_decode& what, orv_frame& frame) override;
    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override;
    void End() override
    {
        m_converter.reset();
        m_samples.reset();
        m_maker.reset();
    }

private:
    const CMetaBlobs& BlobsOf(uint32_t page)
    {
        if (std::exchange(m_pageOfBlobs, page) != page)
            m_blobs = TIFFIsBigTIFF(m_file.Get())
                ? BlobsOfLibrary(m_file, m_pages[page][0])
                : CMetaBlobs(StartingAtTiffDirectory(m_input.Source(), m_pages[page][0].offset), AllPictureBlobs);
        return m_blobs;
    }

    uint32_t KindsOf(uint32_t page)
    {
        const Directory& directory = m_pages[page][0];
        const bool isConverted = directory.IsCmyk() || directory.IsLab();
        return BlobsOf(page).Kinds() & ~(isConverted ? 1U << ORV_BLOB_ICC : 0U);
    }

    // The page itself, or the smallest of its reduced copies that is large enough.
    [[nodiscard]] const Directory& Choose(uint32_t page, uint32_t wantWidth, uint32_t wantHeight) const
    {
        const Directory* best = &m_pages[page][0];
        const double proportion = double(best->width) / best->height;
        for (const Directory& copy : m_pages[page])
            if (wantWidth && copy.width < best->width && copy.width >= wantWidth && copy.height >= wantHeight
                && std::abs(double(copy.width) / copy.height / proportion - 1) < 0.01)
                best = &copy;
        return *best;
    }

    CInput m_input;
    CTiffFile m_file;
    CMetaBlobs m_blobs;
    std::optional<uint32_t> m_pageOfBlobs;
    std::vector<std::vector<Directory>> m_pages; // each with its reduced copies

    Directory m_shown;
    uint32_t m_row = 0;
    orv_progress m_progress{};
    std::optional<CSampleReader> m_samples; // these two, or the next
    std::optional<CPixelMaker> m_maker;
    std::optional<CLibraryConverter> m_converter;
};

int CTiffDecoder::Begin(const orv_decode& what, orv_frame& frame)
{
    End();
    m_shown = Choose(uint32_t(what.page), what.want_width, what.want_height);
    m_row = 0;
    m_progress = what.progress;
    const auto profile = BlobsOf(uint32_t(what.page)).Find(ORV_BLOB_ICC); // first: it may go to another directory
    if (!TIFFSetSubDirectory(m_file.Get(), m_shown.offset))
        return ORV_E_DAMAGED;
    frame.width = m_shown.width;
    frame.height = m_shown.height;

    if (m_shown.HasPlainSamples()) {
        if (m_shown.photometric == PHOTOMETRIC_YCBCR)
            TIFFSetField(m_file.Get(), TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        m_samples.emplace(m_file, m_shown);
        m_maker.emplace(m_shown, what.flags & ORV_D_DEEP, profile);
        frame.format = m_maker->Format();
        frame.scratch = m_samples->Memory();
        return ORV_OK;
    }
    m_converter.emplace(m_file.Get());
    frame.format = PixelCode::BGR24;
    return m_converter->IsOpen() ? ORV_OK : ORV_E_UNSUPPORTED;
}

int CTiffDecoder::Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done)
{
    count = std::min(count, m_shown.height - m_row);
    if (m_progress.step && !m_progress.step(m_progress.ctx, m_row, m_shown.height))
        return ORV_E_CANCELLED;
    if (m_converter) {
        const bool whole = m_converter->Rows(m_row, count, to, stride);
        done = count;
        m_row += count;
        return whole ? ORV_OK : ORV_E_DAMAGED;
    }
    if (!m_samples)
        return ORV_E_STATE;
    for (; done < count; ++done, ++m_row) {
        const uint8_t* samples = m_samples->Row(m_row);
        if (!samples)
            return ORV_E_DAMAGED;
        m_maker->Make(samples, to + stride * int64_t(done));
    }
    return ORV_OK;
}

} // namespace

const CodecReader TiffReader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('T', 'I', 'F', 'F'),
        .name = "TIFF",
        .description = "Tagged Image File Format",
        .extensions = "tif\0tiff\0",
        .colour = 0xC8963C,
        .blobs = AllPictureBlobs,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) {
        constexpr uint8_t little[]{'I', 'I', 42, 0}, big[]{'M', 'M', 0, 42}, littleLong[]{'I', 'I', 43, 0}, bigLong[]{'M', 'M', 0, 43};
        return int(head.size() > 8 && (std::memcmp(head.data(), little, 4) == 0 || std::memcmp(head.data(), big, 4) == 0
            || std::memcmp(head.data(), littleLong, 4) == 0 || std::memcmp(head.data(), bigLong, 4) == 0));
    },
    .open = OpenDecoder<CTiffDecoder>,
};

} // namespace orv
