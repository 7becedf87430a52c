#include "Common/Codecs/Jpeg/JpegEncoder.h"

#include "Common/Codecs/CErrorExit.h"

#include <jpeglib.h>
#include <turbojpeg.h>

#include <cstdio>

namespace orv {

namespace {

struct JpegOptions {
    EncodeOptions head;
    int32_t quality, sampling, optimised, unused1, unused2, progressive, unused3;
};
static_assert(sizeof(JpegOptions) == 36);

constexpr orv_option s_options[]{
    {ORV_O_INT, offsetof(JpegOptions, quality), "Quality", "Quality", 1, 100, 90, "", 0},
    {ORV_O_CHOICE, offsetof(JpegOptions, sampling), "Sampling", "Colour sampling", 0, 2, 2,
        "4:4:4\0"
        "4:2:2\0"
        "4:2:0\0",
        0},
    {ORV_O_BOOL, offsetof(JpegOptions, optimised), "Optimised", "Smaller file", 0, 1, 1, "", 0},
    {ORV_O_BOOL, offsetof(JpegOptions, progressive), "Progressive", "Progressive", 0, 1, 0, "", 0},
};
constexpr uint32_t s_pixelFormats[]{40, 72};

// The library with its callbacks.
class CJpegWriter : public CErrorExit {
public:
    explicit CJpegWriter(const orv_output& output)
        : m_writer(output)
        , m_buffer(256 << 10)
    {
        info.err = jpeg_std_error(&m_error);
        m_error.error_exit = [](j_common_ptr common) { Self(common).Leave(ORV_E_FAIL); };
        m_error.output_message = [](j_common_ptr) {};
        jpeg_create_compress(&info);
        info.client_data = this;
        m_target.init_destination = [](j_compress_ptr library) { Self(library).Rewind(); };
        m_target.empty_output_buffer = [](j_compress_ptr library) { return Self(library).Flush(0); };
        m_target.term_destination
            = [](j_compress_ptr library) { Self(library).Flush(Self(library).m_target.free_in_buffer); };
        info.dest = &m_target;
    }
    ~CJpegWriter() { jpeg_destroy_compress(&info); }
    CJpegWriter(const CJpegWriter&) = delete;
    CJpegWriter& operator=(const CJpegWriter&) = delete;

    jpeg_compress_struct info{};

private:
    template<typename Common>
    static CJpegWriter& Self(Common common)
    {
        return *static_cast<CJpegWriter*>(common->client_data);
    }

    void Rewind()
    {
        m_target.next_output_byte = m_buffer.data();
        m_target.free_in_buffer = m_buffer.size();
    }

    boolean Flush(size_t free)
    {
        if (!m_writer.Write(m_buffer.data(), m_buffer.size() - free))
            Leave(ORV_E_SPACE);
        Rewind();
        return TRUE;
    }

    CWriter m_writer;
    std::vector<uint8_t> m_buffer;
    jpeg_error_mgr m_error{};
    jpeg_destination_mgr m_target{};
};

class CJpegEncoder : public CEncoder {
public:
    explicit CJpegEncoder(const orv_output& output)
        : m_library(output)
    {
    }

    int WritePage(const orv_page& page, const void* block, const orv_progress& progress) override
    {
        if (std::exchange(m_hasPage, true))
            return ORV_E_UNSUPPORTED; // the format holds one picture
        const auto options = ReadOptions<JpegOptions>(block, s_options);
        jpeg_compress_struct& info = m_library.info;
        const bool gray = page.format == 72;
        return m_library.Run([&] {
            info.image_width = page.width;
            info.image_height = page.height;
            info.input_components = gray ? 1 : 3;
            info.in_color_space = gray ? JCS_GRAYSCALE : JCS_EXT_BGR;
            jpeg_set_defaults(&info);
            jpeg_set_quality(&info, options.quality, TRUE);
            info.optimize_coding = options.optimised != 0;
            info.dct_method = JDCT_ISLOW;
            if (!gray) {
                info.comp_info[0].h_samp_factor = options.sampling == 0 ? 1 : 2;
                info.comp_info[0].v_samp_factor = options.sampling == 2 ? 2 : 1;
            }
            if (options.progressive)
                jpeg_simple_progression(&info);
            if (page.dpi_x && page.dpi_y) {
                info.density_unit = 1;
                info.X_density = uint16_t(page.dpi_x);
                info.Y_density = uint16_t(page.dpi_y);
            }
            jpeg_start_compress(&info, TRUE);
            while (info.next_scanline < info.image_height) {
                auto* row = const_cast<uint8_t*>(
                    static_cast<const uint8_t*>(page.pixels) + page.stride * int64_t(info.next_scanline));
                jpeg_write_scanlines(&info, &row, 1);
                if (info.next_scanline % 64 == 0 && progress.step
                    && !progress.step(progress.ctx, info.next_scanline, info.image_height))
                    m_library.Leave(ORV_E_CANCELLED);
            }
            jpeg_finish_compress(&info);
        });
    }

    int Finish() override { return m_hasPage ? ORV_OK : ORV_E_STATE; }

private:
    CJpegWriter m_library;
    bool m_hasPage = false;
};

// The codes of lossless turning.
constexpr std::array s_operations{
    TJXOP_NONE, TJXOP_HFLIP, TJXOP_VFLIP, TJXOP_TRANSPOSE, TJXOP_TRANSVERSE, TJXOP_ROT90, TJXOP_ROT180, TJXOP_ROT270};

int TransformJpeg(const orv_input& in, const orv_output& out, int code)
{
    if (code < 0 || size_t(code) >= s_operations.size())
        return ORV_E_ARGUMENT;
    const std::vector<uint8_t> file = CInput(in).Read(0, in.total, 1 << 30);
    const std::unique_ptr<void, decltype(&tjDestroy)> library(tjInitTransform(), tjDestroy);
    tjtransform transform{};
    transform.op = s_operations[size_t(code)];
    // Blocks at an edge that isn't full can't change sides. Without them nothing would be lost but a few pixels of the
    // picture, which is why the caller hears of it and decides.
    transform.options = TJXOPT_PERFECT;
    unsigned char* turned = nullptr;
    unsigned long size = 0;
    const int result = tjTransform(library.get(), file.data(), file.size(), 1, &turned, &size, &transform, 0);
    const std::unique_ptr<unsigned char, decltype(&tjFree)> bytes(turned, tjFree);
    if (result != 0)
        return tjGetErrorCode(library.get()) == TJERR_WARNING ? ORV_E_DAMAGED : ORV_E_UNSUPPORTED;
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
        .blobs = AllWrittenBlobs,
        .native_blobs = AllWrittenBlobs,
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
