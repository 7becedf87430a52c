// Shows one frame of a film, from its first second, or the cover of a sound: enough for thumbnails and lists.
#include "Common/Codecs/Media/VideoDecoder.h"

#include "Common/Codecs/CMetaBlobs.h"
#include "Common/Codecs/Media/DescribeFilm.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/display.h>
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>

namespace orv {

namespace {

constexpr int MaxPackets = 2000;   // without a picture
constexpr uint32_t SoundSize = 32; // told as width and height of a sound that has no cover

struct Release {
    void operator()(AVFormatContext* format) const { avformat_close_input(&format); }
    void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
    void operator()(AVFrame* frame) const { av_frame_free(&frame); }
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
    void operator()(AVIOContext* io) const
    {
        av_freep(&io->buffer);
        avio_context_free(&io);
    }
};

class CVideoDecoder : public CDecoder {
public:
    explicit CVideoDecoder(const CInput& input)
        : m_input(input)
    {
        av_log_set_level(AV_LOG_QUIET);
        constexpr int bufferSize = 64 << 10;
        m_io.reset(avio_alloc_context(
            static_cast<uint8_t*>(av_malloc(bufferSize)), bufferSize, 0, this,
            [](void* self, uint8_t* to, int count) { return static_cast<CVideoDecoder*>(self)->Read(to, count); },
            nullptr,
            [](void* self, int64_t offset, int from) {
                return static_cast<CVideoDecoder*>(self)->Seek(offset, from);
            }));
    }

    int ReadHeader()
    {
        AVFormatContext* format = avformat_alloc_context();
        format->pb = m_io.get();
        // Play lists would open other files and addresses.
        format->protocol_whitelist = av_strdup("none");
        if (avformat_open_input(&format, nullptr, nullptr, nullptr) != 0)
            return ORV_E_DAMAGED;
        m_format.reset(format);
        if (avformat_find_stream_info(format, nullptr) < 0)
            return ORV_E_DAMAGED;
        const AVCodec* codec = nullptr;
        m_stream = av_find_best_stream(format, AVMEDIA_TYPE_VIDEO, -1, -1, &codec, 0);
        if (m_stream < 0 && av_find_best_stream(format, AVMEDIA_TYPE_AUDIO, -1, -1, nullptr, 0) >= 0)
            m_width = m_height = SoundSize;
        else if (const int result = OpenPicture(codec))
            return result;
        const std::string values = DescribeFilm(*format, m_stream);
        std::vector<MetaBlock> blocks{{ORV_BLOB_MEDIA, {values.begin(), values.end()}}};
        if (auto exif = MakeFilmExif(*format); !exif.empty())
            blocks.push_back({ORV_BLOB_EXIF, std::move(exif)});
        m_blobs = CMetaBlobs(std::move(blocks));
        return m_width && m_height ? ORV_OK : ORV_E_DAMAGED;
    }

    // As FilmFormats names it. One demuxer reads all descendants of QuickTime; their files tell which they are.
    [[nodiscard]] std::string_view GetContainer() const
    {
        const std::string_view demuxer = m_format->iformat->name;
        if (!demuxer.starts_with("mov,"))
            return demuxer.substr(0, demuxer.find(','));
        const AVDictionaryEntry* const entry = av_dict_get(m_format->metadata, "major_brand", nullptr, 0);
        const std::string_view brand = entry ? entry->value : "qt"; // the oldest have none
        return brand.starts_with("qt") ? "qt" : brand.starts_with("3g") ? "3gp" : "mp4";
    }

    int OpenPicture(const AVCodec* codec)
    {
        if (m_stream < 0 || !codec)
            return ORV_E_UNSUPPORTED;
        AVFormatContext* const format = m_format.get();
        const AVStream* stream = format->streams[m_stream];
        m_codec.reset(avcodec_alloc_context3(codec));
        m_codec->thread_count = 4;
        if (avcodec_parameters_to_context(m_codec.get(), stream->codecpar) < 0
            || avcodec_open2(m_codec.get(), codec, nullptr) < 0)
            return ORV_E_UNSUPPORTED;
        m_width = uint32_t(std::max(stream->codecpar->width, 0));
        m_height = uint32_t(std::max(stream->codecpar->height, 0));
        const AVRational shape = av_guess_sample_aspect_ratio(format, format->streams[m_stream], nullptr);
        if (shape.num > 0 && shape.den > 0)
            m_width = uint32_t(int64_t(m_width) * shape.num / shape.den);
        ReadOrientation(*stream);
        return ORV_OK;
    }

    int GetPageInfo(uint32_t /*page*/, orv_page_info& info) override
    {
        info.width = m_width;
        info.height = m_height;
        info.bits = 8;
        info.samples = 3;
        info.orientation = m_orientation;
        info.blobs = m_blobs.Kinds();
        return ORV_OK;
    }

    int GetBlobs(uint32_t /*page*/, uint32_t kinds, const BlobSink& sink) override { return m_blobs.Send(kinds, sink); }

    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        if (m_stream < 0)
            return ORV_E_MISSING;
        // Many films begin black.
        const AVStream* stream = m_format->streams[m_stream];
        const int64_t second = av_rescale_q(1, {1, 1}, stream->time_base);
        const int64_t start = stream->start_time == AV_NOPTS_VALUE ? 0 : stream->start_time;
        const bool isCover = stream->disposition & AV_DISPOSITION_ATTACHED_PIC;
        if (!isCover && (stream->duration > 2 * second || m_format->duration > 2 * AV_TIME_BASE))
            av_seek_frame(m_format.get(), m_stream, start + second, AVSEEK_FLAG_BACKWARD);
        if (const int result = DecodeFrame(what.progress))
            return result;
        m_size = {m_width, m_height};
        if (what.want_width && what.want_height && what.want_width < m_width && what.want_height <= m_height)
            m_size = {what.want_width, what.want_height};
        frame.flags = 1;
        frame.width = m_size[0];
        frame.height = m_size[1];
        frame.format = PixelCode::BGR24;
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t /*count*/, uint32_t& done) override
    {
        if (!m_frame)
            return ORV_E_STATE;
        const std::unique_ptr<SwsContext, Release> scaler(
            sws_getContext(m_frame->width, m_frame->height, AVPixelFormat(m_frame->format), int(m_size[0]),
                int(m_size[1]), AV_PIX_FMT_BGR24, SWS_AREA, nullptr, nullptr, nullptr));
        if (!scaler)
            return ORV_E_UNSUPPORTED;
        uint8_t* const planes[]{to, nullptr, nullptr, nullptr};
        const int strides[]{int(stride), 0, 0, 0};
        done = uint32_t(std::max(
            sws_scale(scaler.get(), m_frame->data, m_frame->linesize, 0, m_frame->height, planes, strides), 0));
        return done == m_size[1] ? ORV_OK : ORV_E_DAMAGED;
    }

    void End() override { m_frame.reset(); }

private:
    int Read(uint8_t* to, int count)
    {
        const size_t got = m_input.ReadAt(uint64_t(m_position), to, size_t(count));
        m_position += int64_t(got);
        return got ? int(got) : AVERROR_EOF;
    }

    int64_t Seek(int64_t offset, int from)
    {
        const auto size = int64_t(m_input.Size());
        if (from & AVSEEK_SIZE)
            return size;
        from &= ~AVSEEK_FORCE;
        m_position = from == SEEK_SET ? offset : from == SEEK_CUR ? m_position + offset : size + offset;
        return m_position;
    }

    void ReadOrientation(const AVStream& stream)
    {
        const uint8_t* matrix = av_stream_get_side_data(&stream, AV_PKT_DATA_DISPLAYMATRIX, nullptr);
        if (!matrix)
            return;
        std::array<int32_t, 9> values{};
        std::memcpy(values.data(), matrix, sizeof values);
        const double left = av_display_rotation_get(values.data()); // anticlockwise
        const int quarters = std::isnan(left) ? 0 : int(std::lround(-left / 90) % 4 + 4) % 4;
        m_orientation = std::array{1U, 6U, 3U, 8U}[size_t(quarters)];
    }

    int DecodeFrame(const orv_progress& progress)
    {
        const std::unique_ptr<AVPacket, Release> packet(av_packet_alloc());
        m_frame.reset(av_frame_alloc());
        for (int count = 0; count < MaxPackets; ++count) {
            if (progress.step && !progress.step(progress.ctx, uint32_t(count), MaxPackets))
                return ORV_E_CANCELLED;
            const bool isEnd = av_read_frame(m_format.get(), packet.get()) < 0;
            if (isEnd || packet->stream_index == m_stream)
                avcodec_send_packet(m_codec.get(), isEnd ? nullptr : packet.get());
            av_packet_unref(packet.get());
            if (avcodec_receive_frame(m_codec.get(), m_frame.get()) == 0)
                return ORV_OK;
            if (isEnd)
                break;
        }
        m_frame.reset();
        return ORV_E_DAMAGED;
    }

    CInput m_input;
    int64_t m_position = 0;
    std::unique_ptr<AVIOContext, Release> m_io;
    std::unique_ptr<AVFormatContext, Release> m_format; // reads through the one above
    std::unique_ptr<AVCodecContext, Release> m_codec;
    int m_stream = -1;
    uint32_t m_width = 0, m_height = 0, m_orientation = 1;
    CMetaBlobs m_blobs;
    std::array<uint32_t, 2> m_size{};
    std::unique_ptr<AVFrame, Release> m_frame; // decoded
};

} // namespace

int IsFilm(std::span<const uint8_t> head)
{
    const std::string_view text(reinterpret_cast<const char*>(head.data()), std::min<size_t>(head.size(), 32));
    const auto isBrand = [&](std::initializer_list<std::string_view> brands) {
        return std::ranges::find(brands, text.substr(8, 3)) != brands.end();
    };
    return text.starts_with("\x1A\x45\xDF\xA3") || text.starts_with("\x30\x26\xB2\x75")
        || (text.size() > 12 && text.starts_with("RIFF") && text.substr(8, 4) == "AVI ")
        || (text.size() > 12 && text.substr(4, 4) == "ftyp" && !isBrand({"hei", "mif", "avi", "crx", "M4A"}));
}

int IsSound(std::span<const uint8_t> head)
{
    const std::string_view text(reinterpret_cast<const char*>(head.data()), std::min<size_t>(head.size(), 32));
    return text.starts_with("ID3") || text.starts_with("fLaC") || text.starts_with("OggS")
        || (text.size() > 12
            && (text.substr(4, 7) == "ftypM4A" || (text.starts_with("RIFF") && text.substr(8, 4) == "WAVE")
                || (text.starts_with("FORM") && text.substr(8, 3) == "AIF")));
}

int OpenFilm(const CInput& input, std::unique_ptr<CDecoder>& decoder)
{
    auto film = std::make_unique<CVideoDecoder>(input);
    const int result = film->ReadHeader();
    if (result != ORV_OK)
        return result;
    film->code = ChooseFormat(FilmFormats, input.Name(), film->GetContainer());
    decoder = std::move(film);
    return ORV_OK;
}

int OpenSound(const CInput& input, std::unique_ptr<CDecoder>& decoder)
{
    return OpenDecoder<CVideoDecoder>(input, decoder);
}

} // namespace orv
