// Turns a TIFF file: its samples stay what they are, and so does every tag that isn't about their places.
#include "Common/Codecs/Tiff/CTiffFile.h"
#include "Common/Codecs/Tiff/TiffEncoder.h"
#include "Common/MetadataBlocks/CTiffJoiner.h"

#include <algorithm>
#include <array>

namespace orv {

namespace {

constexpr size_t StripBytes = 256 << 10;
constexpr std::array<uint16_t, 10> s_lossless{COMPRESSION_NONE, COMPRESSION_LZW, COMPRESSION_PACKBITS,
    COMPRESSION_DEFLATE, COMPRESSION_ADOBE_DEFLATE, COMPRESSION_CCITTRLE, COMPRESSION_CCITTFAX3, COMPRESSION_CCITTFAX4,
    COMPRESSION_LZMA, COMPRESSION_ZSTD};

bool CanBeTurned(const CTiffFile& file)
{
    return std::ranges::count(s_lossless, file.Field<uint16_t>(TIFFTAG_COMPRESSION))
        && file.Field<uint16_t>(TIFFTAG_PHOTOMETRIC) != PHOTOMETRIC_YCBCR;
}

int ReadPlane(const CTiffFile& file, uint16_t plane, Samples& samples, const orv_progress& progress)
{
    TIFF* tiff = file.Get();
    const bool isTiled = TIFFIsTiled(tiff);
    Samples piece(isTiled ? file.Field<uint32_t>(TIFFTAG_TILEWIDTH) : samples.width,
        isTiled ? file.Field<uint32_t>(TIFFTAG_TILELENGTH) : 1, samples.bitsPerPixel);
    if (tmsize_t(piece.bytes.size()) != (isTiled ? TIFFTileSize(tiff) : TIFFScanlineSize(tiff))
        || (isTiled && piece.width % 8 != 0))
        return ORV_E_UNSUPPORTED;
    for (uint32_t y = 0; y < samples.height; y += piece.height) {
        for (uint32_t x = 0; x < samples.width; x += piece.width) {
            if ((isTiled ? TIFFReadTile(tiff, piece.Row(0), x, y, 0, plane)
                         : TIFFReadScanline(tiff, piece.Row(0), y, plane))
                <= 0)
                return ORV_E_DAMAGED;
            const size_t left = size_t(x) * samples.bitsPerPixel / 8;
            for (uint32_t row = 0; row < std::min(piece.height, samples.height - y); ++row)
                std::copy_n(piece.Row(row), std::min(piece.stride, samples.stride - left), samples.Row(y + row) + left);
        }
        if (y % 64 == 0 && !GoesOn(progress, y, samples.height))
            return ORV_E_CANCELLED;
    }
    return ORV_OK;
}

// The library packs the strips into a file in memory, of which nothing else is used.
int PackPlane(const CTiffFile& like, Samples& samples, uint16_t count, CTiffJoiner::NewPixels& pixels,
    const orv_progress& progress)
{
    std::vector<uint8_t> bytes;
    orv_output output = OutputToMemory(bytes);
    output.flags = TIFFIsBigEndian(like.Get()) ? ORV_OUT_BIG_ENDIAN : 0;
    const CTiffFile file(output);
    TIFF* tiff = file.Get();
    if (!tiff)
        return ORV_E_MEMORY;
    pixels.rowsPerStrip = uint32_t(std::clamp<size_t>(StripBytes / samples.stride, 1, samples.height));
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, pixels.width = samples.width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, pixels.height = samples.height);
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, pixels.rowsPerStrip);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, count);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    for (const uint32_t tag : {TIFFTAG_BITSPERSAMPLE, TIFFTAG_SAMPLEFORMAT, TIFFTAG_COMPRESSION})
        TIFFSetField(tiff, tag, like.Field<uint16_t>(tag));
    const auto compression = like.Field<uint16_t>(TIFFTAG_COMPRESSION);
    const bool predicts = compression >= COMPRESSION_LZW && compression != COMPRESSION_PACKBITS;
    if (uint16_t predictor = 0; predicts && TIFFGetField(like.Get(), TIFFTAG_PREDICTOR, &predictor))
        TIFFSetField(tiff, TIFFTAG_PREDICTOR, predictor);

    for (uint32_t y = 0, strip = 0; y < samples.height; y += pixels.rowsPerStrip, ++strip) {
        const size_t size = std::min(pixels.rowsPerStrip, samples.height - y) * samples.stride;
        if (TIFFWriteEncodedStrip(tiff, strip, samples.Row(y), tmsize_t(size)) < 0)
            return ORV_E_UNSUPPORTED;
        const uint8_t* packed = &bytes[TIFFGetStrileOffset(tiff, strip)];
        pixels.strips.emplace_back(packed, packed + TIFFGetStrileByteCount(tiff, strip));
        if (!GoesOn(progress, y, samples.height))
            return ORV_E_CANCELLED;
    }
    return ORV_OK;
}

int TurnPage(const CTiffFile& file, Turning turning, CTiffJoiner::NewPixels& pixels, const orv_progress& progress)
{
    const auto count = file.Field<uint16_t>(TIFFTAG_SAMPLESPERPIXEL);
    const bool isPlanar = file.Field<uint16_t>(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE;
    const uint16_t together = isPlanar ? 1 : count;
    pixels.areSidesSwapped = SwapsSides(turning);
    for (uint16_t plane = 0; plane < (isPlanar ? count : 1); ++plane) {
        Samples samples(file.Field<uint32_t>(TIFFTAG_IMAGEWIDTH), file.Field<uint32_t>(TIFFTAG_IMAGELENGTH),
            uint32_t(together) * file.Field<uint16_t>(TIFFTAG_BITSPERSAMPLE));
        if (const int result = ReadPlane(file, plane, samples, progress))
            return result;
        samples = samples.Turned(turning);
        if (const int result = PackPlane(file, samples, together, pixels, progress))
            return result;
    }
    return ORV_OK;
}

} // namespace

int TurnTiff(const CInput& input, const orv_output& output, Turning turning, const orv_progress& progress)
{
    const CTiffFile file(input);
    if (!file.Get())
        return ORV_E_FORMAT;
    const auto orientation = file.Field<uint16_t>(TIFFTAG_ORIENTATION);
    CTiffJoiner joiner(SinkOf(output));
    uint32_t page = 0;
    do {
        if (page > 0 && file.Field<uint32_t>(TIFFTAG_SUBFILETYPE) & FILETYPE_REDUCEDIMAGE)
            continue; // small copies show the old state
        if (!CanBeTurned(file) || file.Field<uint16_t>(TIFFTAG_ORIENTATION) != orientation)
            return ORV_E_UNSUPPORTED;
        CTiffJoiner::NewPixels pixels;
        if (const int result = TurnPage(file, turning, pixels, progress))
            return result;
        if (const int result = ResultOfWriting(joiner.AddPage(input.Source(), page++, {.pixels = &pixels})))
            return result;
    } while (TIFFReadDirectory(file.Get()));
    return TIFFLastDirectory(file.Get()) ? ORV_OK : ORV_E_DAMAGED;
}

} // namespace orv
