#include "Common/Codecs/Jpeg/JpegEncoder.h"

#include "Common/Codecs/Jpeg/JpegStripes.h"
#include "Common/Codecs/Samples.h"

#include <turbojpeg.h>

#include <algorithm>
#include <cstring>

namespace orv {

namespace {

struct JpegOptions {
    EncodeOptions head;
    int32_t quality, sampling, optimised, unused1, unused2, progressive, unused3;
};
static_assert(sizeof(JpegOptions) == 36);

constexpr orv_option s_options[]{
    {ORV_O_INT, offsetof(JpegOptions, quality), "Quality", "Quality", 1, 100, 90, "", 0, 0},
    {ORV_O_CHOICE, offsetof(JpegOptions, sampling), "Sampling", "Colour sampling", 0, 2, 2,
        "4:4:4\0"
        "4:2:2\0"
        "4:2:0\0",
        0, 0},
    {ORV_O_BOOL, offsetof(JpegOptions, optimised), "Optimised", "Smaller file", 0, 1, 1, "", 0, 0},
    {ORV_O_BOOL, offsetof(JpegOptions, progressive), "Progressive", "Progressive", 0, 1, 0, "", 0, 0},
};
constexpr uint32_t s_pixelFormats[]{PixelCode::BGR24, PixelCode::Gray8};

class CJpegEncoder : public CEncoder {
public:
    explicit CJpegEncoder(const orv_output& output)
        : m_output(output)
    {
    }

    int WritePage(const orv_page& page, const void* block, const orv_progress& progress) override
    {
        if (std::exchange(m_hasPage, true))
            return ORV_E_UNSUPPORTED; // the format holds one picture
        if (std::max(page.width, page.height) > JPEG_MAX_DIMENSION)
            return ORV_E_UNSUPPORTED;
        const auto options = ReadOptions<JpegOptions>(block, s_options);
        const JpegSettings settings{options.quality, options.sampling, options.optimised != 0};
        if (!options.progressive && IsWorthStripes(page))
            return WriteInStripes(page, settings, m_output, progress);

        CJpegWriter library(m_output);
        jpeg_compress_struct& info = library.info;
        return library.Run([&] {
            ApplySettings(info, page, page.height, settings);
            if (options.progressive)
                jpeg_simple_progression(&info);
            jpeg_start_compress(&info, TRUE);
            while (info.next_scanline < info.image_height) {
                WriteRows(info, page, info.next_scanline, 64);
                if (progress.step && !progress.step(progress.ctx, info.next_scanline, info.image_height))
                    library.Leave(ORV_E_CANCELLED);
            }
            jpeg_finish_compress(&info);
        });
    }

    int Finish() override { return m_hasPage ? ORV_OK : ORV_E_STATE; }

private:
    orv_output m_output;
    bool m_hasPage = false;
};

// The codes of lossless turning.
constexpr std::array s_operations{
    TJXOP_NONE, TJXOP_HFLIP, TJXOP_VFLIP, TJXOP_TRANSPOSE, TJXOP_TRANSVERSE, TJXOP_ROT90, TJXOP_ROT180, TJXOP_ROT270};

// Cameras put more behind the picture: larger previews, maps of depth and brightness, a short film.
bool HasAppendix(const std::vector<uint8_t>& file)
{
    size_t at = 2;
    while (at + 4 <= file.size() && !(file[at] == 0xFF && file[at + 1] == 0xD9)) {
        const uint8_t mark = file[at] == 0xFF ? file[at + 1] : 0;
        const bool hasLength = mark >= 0xC0 && mark != 0xFF && (mark < 0xD0 || mark > 0xD8);
        at += hasLength ? 2 + (size_t(file[at + 2]) << 8 | file[at + 3]) : 1;
    }
    const auto isData = [](uint8_t byte) { return byte != 0 && byte != 0xFF; }; // no mere filling
    return at < file.size() && std::count_if(file.begin() + ptrdiff_t(at), file.end(), isData) > 64;
}

int TransformJpeg(const CInput& input, const orv_output& out, Turning turning, const orv_progress&)
{
    if (input.Read(0, 2) != std::vector<uint8_t>{0xFF, 0xD8})
        return ORV_E_FORMAT;
    const std::vector<uint8_t> file = input.Read(0, input.Size(), 1 << 30);
    if (HasAppendix(file))
        return ORV_E_UNSUPPORTED;
    const std::unique_ptr<void, decltype(&tjDestroy)> library(tjInitTransform(), tjDestroy);
    tjtransform transform{};
    transform.op = s_operations[size_t(turning)];
    // Blocks at an edge that isn't full can't change sides. Without them nothing would be lost but a few pixels of the
    // picture, which is why the caller hears of it and decides.
    transform.options = TJXOPT_PERFECT;
    unsigned char* turned = nullptr;
    unsigned long size = 0;
    const int result = tjTransform(library.get(), file.data(), file.size(), 1, &turned, &size, &transform, 0);
    const std::unique_ptr<unsigned char, decltype(&tjFree)> bytes(turned, tjFree);
    if (result != 0)
        return tjGetErrorCode(library.get()) == TJERR_WARNING ? ORV_E_DAMAGED : ORV_E_UNSUPPORTED;
    // The library leaves the resolutions as they were: across, and then down.
    constexpr size_t Header = 6, Resolutions = 14;
    if (SwapsSides(turning) && size > Resolutions + 4 && std::memcmp(turned + Header, "JFIF", 5) == 0)
        std::swap_ranges(turned + Resolutions, turned + Resolutions + 2, turned + Resolutions + 2);
    return CWriter(out).Write(turned, size) ? ORV_OK : ORV_E_SPACE;
}

} // namespace

const CodecWriter JpegWriter = {
    .format = {
        .flags = ORV_F_HAS_OPTIONS,
        .code = ORV_CODE('J', 'P', 'G', 0),
        .name = "JPEG",
        .description = "Joint Photographic Experts Group",
        .extensions = "jpg\0jpeg\0",
        .colour = -1,
        .blobs = AllWrittenBlobs | 1U << ORV_BLOB_AUDIO,
        .native_blobs = AllWrittenBlobs | 1U << ORV_BLOB_AUDIO,
    },
    .options = s_options,
    .pixelFormats = s_pixelFormats,
    .optionsSize = sizeof(JpegOptions),
    .start = [](const orv_output& out, std::unique_ptr<CEncoder>& encoder) {
        encoder = std::make_unique<CJpegEncoder>(out);
        return int(ORV_OK);
    },
    .transform = TransformJpeg,
};

} // namespace orv
