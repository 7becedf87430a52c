// Reads JPEG files: reduced sizes cost a fraction of the whole, and the camera's preview nearly nothing.
#include "Common/Codecs/Jpeg/JpegDecoder.h"

#include "Common/Codecs/CErrorExit.h"
#include "Common/Codecs/CExifView.h"
#include "Common/Codecs/CMetaBlobs.h"
#include "Common/Codecs/CToSrgb.h"
#include "Common/Codecs/Jpeg/JpegMarkers.h"

#include <jerror.h>
#include <jpeglib.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>

namespace orv {

namespace {

constexpr size_t ReadSize = 256 << 10;
constexpr int MaxScans = 500; // a small file can ask for thousands of passes over a large picture

// The library with its callbacks.
class CJpegLibrary : public CErrorExit {
public:
    explicit CJpegLibrary(const CInput& input)
        : m_input(input)
        , m_buffer(ReadSize)
    {
        info.err = jpeg_std_error(&m_error);
        m_error.error_exit = [](j_common_ptr common) {
            const bool memory = common->err->msg_code == JERR_OUT_OF_MEMORY;
            Self(common).Leave(memory ? ORV_E_MEMORY : ORV_E_DAMAGED);
        };
        m_error.emit_message = [](j_common_ptr common, int level) { Self(common).OnMessage(level); };
        jpeg_create_decompress(&info);
        info.client_data = this;

        m_source.init_source = [](j_decompress_ptr) {};
        m_source.term_source = [](j_decompress_ptr) {};
        m_source.resync_to_restart = jpeg_resync_to_restart;
        m_source.fill_input_buffer = [](j_decompress_ptr library) { return Self(library).Fill(); };
        m_source.skip_input_data = [](j_decompress_ptr library, long count) { Self(library).Skip(count); };
        info.src = &m_source;

        m_monitor.progress_monitor = [](j_common_ptr common) { Self(common).OnProgress(); };
        info.progress = &m_monitor;
    }
    ~CJpegLibrary() { jpeg_destroy_decompress(&info); }
    CJpegLibrary(const CJpegLibrary&) = delete;
    CJpegLibrary& operator=(const CJpegLibrary&) = delete;

    // The library has gone on behind picture data that were missing or made no sense.
    [[nodiscard]] bool HasMetDamage() const { return m_hasMetDamage; }

    jpeg_decompress_struct info{};
    orv_progress progress{};

private:
    template<typename Common>
    static CJpegLibrary& Self(Common common)
    {
        return *static_cast<CJpegLibrary*>(common->client_data);
    }

    boolean Fill()
    {
        size_t count = m_input.ReadAt(m_position, m_buffer.data(), m_buffer.size());
        m_position += count;
        if (count == 0) { // an end marker, so that the library delivers what it has
            m_cut = true;
            m_buffer[0] = 0xFF;
            m_buffer[1] = JPEG_EOI;
            count = 2;
        }
        m_source.next_input_byte = m_buffer.data();
        m_source.bytes_in_buffer = count;
        return TRUE;
    }

    void Skip(long count)
    {
        if (count <= 0)
            return;
        const size_t here = std::min(size_t(count), m_source.bytes_in_buffer);
        m_source.next_input_byte += here;
        m_source.bytes_in_buffer -= here;
        m_position += size_t(count) - here;
    }

    void OnMessage(int level)
    {
        const int code = level < 0 && info.input_scan_number > 0 ? m_error.msg_code : 0; // warnings of the pixels
        m_hasMetDamage |= code == JWRN_HIT_MARKER || code == JWRN_HUFF_BAD_CODE || code == JWRN_MUST_RESYNC
            || (code == JWRN_EXTRANEOUS_DATA && !m_cut && AreLeftOverData(uint64_t(m_error.msg_parm.i[0])));
    }

    // Damage often fills the picture too early. Some cameras just fill up, or leave a few bytes.
    [[nodiscard]] bool AreLeftOverData(uint64_t count) const
    {
        constexpr uint64_t Harmless = 16;
        std::array<uint8_t, Harmless> last{};
        return count > Harmless
            && m_input.ReadAt(m_position - m_source.bytes_in_buffer - Harmless, last.data(), Harmless) == Harmless
            && std::ranges::count(last, last[0]) < ptrdiff_t(Harmless) / 2;
    }

    void OnProgress()
    {
        if (info.input_scan_number > MaxScans)
            Leave(ORV_E_DAMAGED);
        const auto done = uint32_t(std::clamp(m_monitor.pass_counter, 0L, m_monitor.pass_limit));
        if (progress.step && !progress.step(progress.ctx, done, uint32_t(std::max(m_monitor.pass_limit, 1L))))
            Leave(ORV_E_CANCELLED);
    }

    const CInput& m_input;
    std::vector<uint8_t> m_buffer;
    uint64_t m_position = 0;
    bool m_cut = false, m_hasMetDamage = false;
    jpeg_error_mgr m_error{};
    jpeg_source_mgr m_source{};
    jpeg_progress_mgr m_monitor{};
};

class CJpegDecoder : public CDecoder {
public:
    explicit CJpegDecoder(const CInput& input)
        : m_input(input)
    {
    }

    int ReadHeader() { return ReadJpegMarkers(m_input, 0, m_markers) && m_markers.width > 0 ? ORV_OK : ORV_E_DAMAGED; }

    int GetPageInfo(uint32_t /*page*/, orv_page_info& info) override
    {
        info.flags = Samples() == 1 ? 2 : 0;
        info.width = m_markers.width;
        info.height = m_markers.height;
        info.bits = 8;
        info.samples = Samples();
        info.orientation = CExifView(m_markers.exif).Orientation();
        info.blobs = Kinds();
        info.dpi_x = m_markers.dpiX;
        info.dpi_y = m_markers.dpiY;
        return ORV_OK;
    }

    int GetBlobs(uint32_t /*page*/, uint32_t kinds, const BlobSink& sink) override
    {
        return CMetaBlobs(m_input, kinds & Kinds()).Send(kinds, sink);
    }
    int GetPreview(uint32_t page, uint32_t wantWidth, uint32_t wantHeight, orv_preview& preview) override;
    int Begin(const orv_decode& what, orv_frame& frame) override;
    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override;

    void End() override
    {
        m_library.reset();
        m_inks.reset();
    }

private:
    [[nodiscard]] bool IsCmyk() const { return m_markers.components == 4; }
    [[nodiscard]] uint32_t Samples() const { return m_markers.components == 1 ? 1 : 3; }
    // The profile of print colours is used up when they are turned into those of the screen.
    [[nodiscard]] uint32_t Kinds() const { return m_markers.blobs & ~(IsCmyk() ? 1U << ORV_BLOB_ICC : 0U); }

    CInput m_input;
    JpegMarkers m_markers;
    std::unique_ptr<CJpegLibrary> m_library; // while a decode runs
    bool m_started = false;                  // ... and has delivered its first rows
    std::optional<CToSrgb> m_inks;
    std::vector<uint8_t> m_row;
};

int CJpegDecoder::GetPreview(uint32_t /*page*/, uint32_t /*wantWidth*/, uint32_t /*wantHeight*/, orv_preview& preview)
{
    const CExifView exif(m_markers.exif);
    const uint32_t offset = exif.Find(1, 0x0201).value_or(0);
    const uint32_t length = exif.Find(1, 0x0202).value_or(0);
    if (offset == 0 || length == 0 || uint64_t(offset) + length > m_markers.exif.size())
        return ORV_E_MISSING;

    JpegMarkers markers;
    preview.offset = m_markers.exifOffset + offset;
    if (!ReadJpegMarkers(m_input, preview.offset, markers))
        return ORV_E_MISSING;
    preview.code = ORV_CODE('J', 'P', 'G', 0);
    preview.width = markers.width;
    preview.height = markers.height;
    preview.orientation = exif.Orientation(); // the preview lies as the picture does
    preview.length = length;
    return ORV_OK;
}

int CJpegDecoder::Begin(const orv_decode& what, orv_frame& frame)
{
    m_library = std::make_unique<CJpegLibrary>(m_input);
    m_started = false;
    m_library->progress = what.progress;
    jpeg_decompress_struct& info = m_library->info;

    if (const int result = m_library->Run([&] { jpeg_read_header(&info, TRUE); }))
        return result;

    // Only these reductions have a fast transform.
    info.scale_num = info.scale_denom = 1;
    frame.reduction = 0;
    if (what.want_width && what.want_height)
        while (info.scale_denom < 8 && info.image_width / (2 * info.scale_denom) >= what.want_width
            && info.image_height / (2 * info.scale_denom) >= what.want_height) {
            info.scale_denom *= 2;
            ++frame.reduction;
        }
    info.do_fancy_upsampling = info.scale_denom == 1;
    info.out_color_space = IsCmyk() ? JCS_CMYK : Samples() == 1 ? JCS_GRAYSCALE : JCS_EXT_BGR;
    if (s_host && s_host->memory_limit)
        info.mem->max_memory_to_use = long(s_host->memory_limit);

    if (const int result = m_library->Run([&] { jpeg_calc_output_dimensions(&info); }))
        return result;
    if (IsCmyk())
        m_inks.emplace(info.saw_Adobe_marker ? InkColours::CmykInverted : InkColours::Cmyk, m_markers.profile);

    frame.width = info.output_width;
    frame.height = info.output_height;
    frame.format = Samples() == 1 ? PixelCode::Gray8 : PixelCode::BGR24;
    if (info.progressive_mode) // the library keeps all coefficients
        frame.scratch = 2ULL * info.image_width * info.image_height * m_markers.components;
    return ORV_OK;
}

int CJpegDecoder::Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done)
{
    if (!m_library)
        return ORV_E_STATE;
    jpeg_decompress_struct& info = m_library->info;
    if (!m_started) { // a progressive file is read whole here
        if (const int result = m_library->Run([&] { jpeg_start_decompress(&info); }))
            return result;
        m_started = true;
    }

    if (m_inks)
        m_row.resize(size_t(info.output_width) * 4);
    const int result = m_library->Run([&] {
        while (done < count && info.output_scanline < info.output_height) {
            JSAMPROW rows[8];
            JDIMENSION wanted = 1;
            if (m_inks)
                rows[0] = m_row.data();
            else
                for (wanted = 0; wanted < std::min<uint32_t>(8, count - done); ++wanted)
                    rows[wanted] = to + stride * int64_t(done + wanted);
            const JDIMENSION got = jpeg_read_scanlines(&info, rows, wanted);
            if (m_inks && got)
                m_inks->ConvertRow(m_row.data(), to + stride * int64_t(done), info.output_width);
            done += got;
        }
    });
    if (result != ORV_OK)
        return result;

    if (info.output_scanline < info.output_height)
        return ORV_OK;
    // Up to the end marker, to see what is left over. Many files lack only that: no harm.
    static_cast<void>(m_library->Run([&] {
        while (!jpeg_input_complete(&info) && jpeg_consume_input(&info) == JPEG_SCAN_COMPLETED) { }
    }));
    return m_library->HasMetDamage() ? ORV_E_DAMAGED : ORV_OK;
}

} // namespace

const CodecReader JpegReader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('J', 'P', 'G', 0),
        .name = "JPEG",
        .description = "Joint Photographic Experts Group",
        .extensions = "jpg\0jpeg\0jpe\0jfif\0thm\0",
        .colour = 0x3C8CDC,
        .blobs = AllPictureBlobs | 1U << ORV_BLOB_AUDIO,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) {
        return int(head.size() > 3 && head[0] == 0xFF && head[1] == 0xD8 && head[2] == 0xFF);
    },
    .open = OpenDecoder<CJpegDecoder>,
};

} // namespace orv
