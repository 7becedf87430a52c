// Reads JPEG 2000 files; reduced sizes leave out levels of the file's own resolution.
#include "Common/Codecs/Jp2/Jp2Decoder.h"

#include "Common/Codecs/CMetaBlobs.h"

#include <openjpeg.h>

#include <algorithm>
#include <cstring>

namespace orv {

namespace {

constexpr uint32_t ReadBlobs = 1U << ORV_BLOB_EXIF | 1U << ORV_BLOB_IPTC | 1U << ORV_BLOB_XMP;

template<typename Record, auto Release>
struct Deleter {
    void operator()(Record* record) const { Release(record); }
};

// The library over the bytes of a decoder.
class CJp2Library {
public:
    CJp2Library(const CInput& input, uint32_t reduction)
        : m_input(input)
        , m_stream(opj_stream_create(256 << 10, OPJ_TRUE))
    {
        opj_stream_set_user_data(m_stream.get(), this, nullptr);
        opj_stream_set_user_data_length(m_stream.get(), input.Size());
        opj_stream_set_read_function(m_stream.get(), [](void* to, OPJ_SIZE_T count, void* user) {
            auto& self = *static_cast<CJp2Library*>(user);
            const size_t got = self.m_input.ReadAt(self.m_position, to, count);
            self.m_position += got;
            return got ? got : OPJ_SIZE_T(-1);
        });
        opj_stream_set_skip_function(m_stream.get(), [](OPJ_OFF_T count, void* user) {
            static_cast<CJp2Library*>(user)->m_position += uint64_t(count);
            return count;
        });
        opj_stream_set_seek_function(m_stream.get(), [](OPJ_OFF_T position, void* user) {
            static_cast<CJp2Library*>(user)->m_position = uint64_t(position);
            return OPJ_BOOL(OPJ_TRUE);
        });
        uint8_t head[4]{};
        input.ReadAt(0, head, sizeof head);
        m_codec.reset(opj_create_decompress(head[0] == 0xFF ? OPJ_CODEC_J2K : OPJ_CODEC_JP2));
        opj_dparameters_t parameters{};
        opj_set_default_decoder_parameters(&parameters);
        parameters.cp_reduce = reduction;
        opj_setup_decoder(m_codec.get(), &parameters);
        opj_codec_set_threads(m_codec.get(), 4);
        opj_image_t* image = nullptr;
        if (opj_read_header(m_stream.get(), m_codec.get(), &image))
            m_image.reset(image);
    }

    [[nodiscard]] const opj_image_t* Image() const { return m_image.get(); } // null: damaged

    [[nodiscard]] uint32_t Levels() const
    {
        opj_codestream_info_v2_t* info = opj_get_cstr_info(m_codec.get());
        const uint32_t levels
            = info && info->m_default_tile_info.tccp_info ? info->m_default_tile_info.tccp_info->numresolutions : 1;
        opj_destroy_cstr_info(&info);
        return levels;
    }

    bool Decode() { return opj_decode(m_codec.get(), m_stream.get(), m_image.get()); }

private:
    const CInput& m_input;
    uint64_t m_position = 0;
    std::unique_ptr<opj_stream_t, Deleter<opj_stream_t, opj_stream_destroy>> m_stream;
    std::unique_ptr<opj_codec_t, Deleter<opj_codec_t, opj_destroy_codec>> m_codec;
    std::unique_ptr<opj_image_t, Deleter<opj_image_t, opj_image_destroy>> m_image;
};

class CJp2Decoder : public CDecoder {
public:
    explicit CJp2Decoder(const CInput& input)
        : m_input(input)
    {
    }

    int ReadHeader()
    {
        const CJp2Library library(m_input, 0);
        const opj_image_t* image = library.Image();
        if (!image || image->numcomps == 0 || image->x1 <= image->x0 || image->y1 <= image->y0)
            return ORV_E_DAMAGED;
        m_width = image->x1 - image->x0;
        m_height = image->y1 - image->y0;
        m_samples = std::min(image->numcomps, 4U);
        m_bits = image->comps[0].prec;
        m_levels = library.Levels();
        std::vector<MetaBlock> blocks;
        (void)ReadMetaBlocks(m_input.Source(), ReadBlobs, blocks);
        if (image->icc_profile_buf && image->icc_profile_len > 0)
            blocks.push_back({ORV_BLOB_ICC, {image->icc_profile_buf, image->icc_profile_buf + image->icc_profile_len}});
        m_blobs = CMetaBlobs(std::move(blocks));
        return ORV_OK;
    }

    int GetPageInfo(uint32_t /*page*/, orv_page_info& info) override
    {
        info.flags = m_samples < 3 ? 2 : 0;
        info.width = m_width;
        info.height = m_height;
        info.bits = m_bits;
        info.samples = m_samples;
        info.orientation = m_blobs.Orientation();
        info.blobs = m_blobs.Kinds();
        return ORV_OK;
    }

    int GetBlobs(uint32_t /*page*/, uint32_t kinds, const BlobSink& sink) override { return m_blobs.Send(kinds, sink); }

    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        if (!FitsInMemory(uint64_t(m_width) * m_height * m_samples * 4))
            return ORV_E_MEMORY;
        uint32_t reduction = 0;
        while (what.want_width && reduction + 1 < m_levels && m_width >> (reduction + 1) >= what.want_width
            && m_height >> (reduction + 1) >= what.want_height)
            ++reduction;
        m_library = std::make_unique<CJp2Library>(m_input, reduction);
        if (!m_library->Image() || !m_library->Decode() || !m_library->Image()->comps[0].data)
            return ORV_E_DAMAGED;
        m_row = 0;
        const opj_image_comp_t& first = m_library->Image()->comps[0];
        frame.width = first.w;
        frame.height = first.h;
        frame.format = m_samples < 3 ? PixelCode::Gray8 : m_samples == 4 ? PixelCode::BGRA32 : PixelCode::BGR24;
        frame.reduction = int32_t(reduction);
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override
    {
        if (!m_library)
            return ORV_E_STATE;
        const opj_image_t& image = *m_library->Image();
        const uint32_t width = image.comps[0].w, height = image.comps[0].h;
        const bool isVideo = image.color_space == OPJ_CLRSPC_SYCC && m_samples >= 3;
        for (; done < count && m_row < height; ++done, ++m_row) {
            uint8_t* pixel = to + stride * int64_t(done);
            for (uint32_t x = 0; x < width; ++x) {
                if (m_samples < 3) {
                    *pixel++ = Sample(image.comps[0], x, m_row, width, height);
                    continue;
                }
                const int a = Sample(image.comps[0], x, m_row, width, height),
                          b = Sample(image.comps[1], x, m_row, width, height),
                          c = Sample(image.comps[2], x, m_row, width, height);
                pixel[0] = isVideo ? Clamp(a + 1.772 * (b - 128)) : uint8_t(c);
                pixel[1] = isVideo ? Clamp(a - 0.344 * (b - 128) - 0.714 * (c - 128)) : uint8_t(b);
                pixel[2] = isVideo ? Clamp(a + 1.402 * (c - 128)) : uint8_t(a);
                if (m_samples == 4)
                    pixel[3] = Sample(image.comps[3], x, m_row, width, height);
                pixel += m_samples;
            }
        }
        return ORV_OK;
    }

    void End() override { m_library.reset(); }

private:
    static uint8_t Clamp(double value) { return uint8_t(std::clamp(value, 0.0, 255.0)); }

    // Colour planes may be smaller than the first one.
    static uint8_t Sample(const opj_image_comp_t& plane, uint32_t x, uint32_t y, uint32_t width, uint32_t height)
    {
        if (!plane.data || plane.w == 0 || plane.h == 0)
            return 0;
        const size_t at = size_t(uint64_t(y) * plane.h / height) * plane.w + size_t(uint64_t(x) * plane.w / width);
        const int value = plane.data[at] + (plane.sgnd ? 1 << (plane.prec - 1) : 0);
        const int shift = int(plane.prec) - 8;
        return uint8_t(std::clamp(shift >= 0 ? value >> shift : value * 255 / ((1 << plane.prec) - 1), 0, 255));
    }

    CInput m_input;
    CMetaBlobs m_blobs;
    uint32_t m_width = 0, m_height = 0, m_samples = 0, m_bits = 0, m_levels = 1;
    std::unique_ptr<CJp2Library> m_library; // while a decode runs
    uint32_t m_row = 0;
};

} // namespace

const CodecReader Jp2Reader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('J', 'P', '2', 0),
        .name = "JPEG 2000",
        .description = "JPEG 2000",
        .extensions = "jp2\0j2k\0jpf\0jpx\0j2c\0",
        .colour = 0x508CB4,
        .blobs = ReadBlobs | 1U << ORV_BLOB_ICC,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) {
        constexpr uint8_t box[]{0, 0, 0, 12, 'j', 'P', ' ', ' '}, stream[]{0xFF, 0x4F, 0xFF, 0x51};
        return int(head.size() > 12 && (std::memcmp(head.data(), box, 8) == 0 || std::memcmp(head.data(), stream, 4) == 0));
    },
    .open = OpenDecoder<CJp2Decoder>,
};

} // namespace orv
