#include "Common/Codecs/Webp/WebpDecoder.h"

#include "Common/Codecs/CMetaBlobs.h"

#include <webp/decode.h>
#include <webp/demux.h>

#include <algorithm>
#include <cstring>

namespace orv {

namespace {

constexpr uint64_t MaxFileSize = 512 << 20;

template<typename Record, auto Release>
struct Deleter {
    void operator()(Record* record) const { Release(record); }
};
using Demuxer = std::unique_ptr<WebPDemuxer, Deleter<WebPDemuxer, WebPDemuxDelete>>;
using Animation = std::unique_ptr<WebPAnimDecoder, Deleter<WebPAnimDecoder, WebPAnimDecoderDelete>>;

class CWebpDecoder : public CDecoder {
public:
    explicit CWebpDecoder(const CInput& input)
        : m_blobs(input, AllPictureBlobs)
        , m_bytes(input.Read(0, input.Size(), MaxFileSize))
        , m_data{m_bytes.data(), m_bytes.size()}
    {
    }

    int ReadHeader()
    {
        if (WebPGetFeatures(m_bytes.data(), m_bytes.size(), &m_features) != VP8_STATUS_OK)
            return ORV_E_DAMAGED;
        if (!m_features.has_animation) {
            m_delays = {0};
            return ORV_OK;
        }
        const Demuxer demuxer(WebPDemux(&m_data));
        WebPIterator frame{};
        for (int more = demuxer ? WebPDemuxGetFrame(demuxer.get(), 1, &frame) : 0; more;
             more = WebPDemuxNextFrame(&frame))
            m_delays.push_back(uint32_t(frame.duration));
        WebPDemuxReleaseIterator(&frame);
        m_loops = demuxer ? WebPDemuxGetI(demuxer.get(), WEBP_FF_LOOP_COUNT) : 1;
        return m_delays.empty() ? ORV_E_DAMAGED : ORV_OK;
    }

    [[nodiscard]] uint32_t PageCount() const override { return uint32_t(m_delays.size()); }

    int GetPageInfo(uint32_t page, orv_page_info& info) override
    {
        info.width = uint32_t(m_features.width);
        info.height = uint32_t(m_features.height);
        info.bits = 8;
        info.samples = m_features.has_alpha ? 4 : 3;
        info.delay_ms = m_delays[page];
        info.loops = m_loops;
        info.orientation = m_blobs.Orientation();
        info.blobs = m_blobs.Kinds();
        return ORV_OK;
    }

    int GetBlobs(uint32_t /*page*/, uint32_t kinds, const BlobSink& sink) override { return m_blobs.Send(kinds, sink); }

    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        m_page = uint32_t(what.page);
        m_size = {uint32_t(m_features.width), uint32_t(m_features.height)};
        if (!m_features.has_animation) // the library reduces while it decodes
            while (what.want_width && m_size[0] / 2 >= what.want_width && m_size[1] / 2 >= what.want_height)
                m_size = {m_size[0] / 2, m_size[1] / 2};
        frame.flags = 1;
        frame.width = m_size[0];
        frame.height = m_size[1];
        frame.format = m_features.has_alpha || m_features.has_animation ? PixelCode::BGRA32 : PixelCode::BGR24;
        frame.scratch = uint64_t(m_features.width) * uint64_t(m_features.height) * 4;
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t /*count*/, uint32_t& done) override
    {
        return m_features.has_animation ? DecodeFrame(to, stride, done) : DecodeStill(to, stride, done);
    }

private:
    int DecodeStill(uint8_t* to, int64_t stride, uint32_t& done)
    {
        WebPDecoderConfig config{};
        WebPInitDecoderConfig(&config);
        config.options.use_threads = 1;
        config.options.use_scaling = m_size[0] != uint32_t(m_features.width);
        config.options.scaled_width = int(m_size[0]);
        config.options.scaled_height = int(m_size[1]);
        config.output.colorspace = m_features.has_alpha ? MODE_BGRA : MODE_BGR;
        config.output.is_external_memory = 1;
        config.output.u.RGBA = {to, int(stride), size_t(stride) * m_size[1]};
        // Piece by piece only to know how far a cut file goes.
        const std::unique_ptr<WebPIDecoder, Deleter<WebPIDecoder, WebPIDelete>> decoder(
            WebPIDecode(nullptr, 0, &config));
        if (!decoder)
            return ORV_E_MEMORY;
        const VP8StatusCode result = WebPIAppend(decoder.get(), m_bytes.data(), m_bytes.size());
        int rows = 0;
        WebPIDecGetRGB(decoder.get(), &rows, nullptr, nullptr, nullptr);
        done = result == VP8_STATUS_OK ? m_size[1] : uint32_t(std::max(rows, 0));
        return result == VP8_STATUS_OK ? ORV_OK : ORV_E_DAMAGED;
    }

    int DecodeFrame(uint8_t* to, int64_t stride, uint32_t& done)
    {
        if (!m_animation || m_next > m_page) { // backwards: from the start again
            WebPAnimDecoderOptions options{};
            WebPAnimDecoderOptionsInit(&options);
            options.color_mode = MODE_BGRA;
            options.use_threads = 1;
            m_animation.reset(WebPAnimDecoderNew(&m_data, &options));
            m_next = 0;
        }
        uint8_t* pixels = nullptr;
        int time = 0;
        for (; m_animation && m_next <= m_page; ++m_next)
            if (!WebPAnimDecoderGetNext(m_animation.get(), &pixels, &time))
                return ORV_E_DAMAGED;
        if (!pixels)
            return ORV_E_DAMAGED;
        for (; done < m_size[1]; ++done)
            std::memcpy(to + stride * int64_t(done), pixels + size_t(done) * m_size[0] * 4, size_t(m_size[0]) * 4);
        return ORV_OK;
    }

    CMetaBlobs m_blobs;
    std::vector<uint8_t> m_bytes;
    WebPData m_data;
    WebPBitstreamFeatures m_features{};
    std::vector<uint32_t> m_delays; // of each frame
    uint32_t m_loops = 0;

    uint32_t m_page = 0, m_next = 0;
    std::array<uint32_t, 2> m_size{};
    Animation m_animation;
};

} // namespace

const CodecReader WebpReader = {
    .format = {
        .flags = ORV_F_ANIMATED,
        .code = ORV_CODE('W', 'E', 'B', 'P'),
        .name = "WebP",
        .description = "Web Picture",
        .extensions = "webp\0",
        .colour = 0x3CA0A0,
        .blobs = AllPictureBlobs,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) {
        return int(head.size() > 16 && std::memcmp(head.data(), "RIFF", 4) == 0 && std::memcmp(head.data() + 8, "WEBP", 4) == 0);
    },
    .open = OpenDecoder<CWebpDecoder>,
};

} // namespace orv
