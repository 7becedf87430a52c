// orv-mixer: makes one WMA file of several sounds. It reads what others have made, so it is a process of its own.
//
//     orv-mixer length FILE...                 a line for each: milliseconds, or -1
//     orv-mixer mix TARGET END FADES FILE...   END in milliseconds, -1: when all are over; FADES 1: the end is faded
//     out
//
// "mix" writes how far it is, from 0 to 1000, line by line, and stops when nobody reads it any more.
#include <sys/resource.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libswresample/swresample.h>
}

namespace {

constexpr int Rate = 44100, Channels = 2, BitRate = 128000;
constexpr double FadeSeconds = 3.8, ShortFade = 0.25; // of sounds that are shorter

template<auto Free>
struct Freed {
    template<typename T>
    void operator()(T* object) const
    {
        Free(&object);
    }
};
using Input = std::unique_ptr<AVFormatContext, Freed<avformat_close_input>>;
using Codec = std::unique_ptr<AVCodecContext, Freed<avcodec_free_context>>;
using Packet = std::unique_ptr<AVPacket, Freed<av_packet_free>>;
using Frame = std::unique_ptr<AVFrame, Freed<av_frame_free>>;
using Converter = std::unique_ptr<SwrContext, Freed<swr_free>>;

// What a name says of other addresses means nothing here.
std::string AddressOf(const char* path)
{
    return std::string("file:") + path;
}

struct Source {
    Input file;
    AVStream* sound = nullptr;
    const AVCodec* codec = nullptr;
};

std::optional<Source> Open(const char* path)
{
    Source source;
    AVDictionary* options = nullptr;
    av_dict_set(&options, "protocol_whitelist", "file", 0);
    AVFormatContext* file = nullptr;
    const int error = avformat_open_input(&file, AddressOf(path).c_str(), nullptr, &options);
    av_dict_free(&options);
    if (error < 0)
        return {};
    source.file.reset(file);
    if (avformat_find_stream_info(file, nullptr) < 0)
        return {};
    const int index = av_find_best_stream(file, AVMEDIA_TYPE_AUDIO, -1, -1, &source.codec, 0);
    if (index < 0 || !source.codec)
        return {};
    source.sound = file->streams[index];
    return source;
}

// Many files only say how many bits a second has, which is a guess for the rest.
int64_t GetLength(const char* path)
{
    const std::optional<Source> source = Open(path);
    if (!source)
        return -1;
    AVFormatContext* const file = source->file.get();
    if (file->duration > 0 && file->duration_estimation_method != AVFMT_DURATION_FROM_BITRATE)
        return file->duration / 1000;
    const Packet packet(av_packet_alloc());
    int64_t length = 0;
    while (av_read_frame(file, packet.get()) >= 0) {
        if (packet->stream_index == source->sound->index)
            length += packet->duration;
        av_packet_unref(packet.get());
    }
    length = av_rescale_q(length, source->sound->time_base, {1, 1000});
    return length > 0 ? length : -1;
}

// The finished file. Takes samples, fades them where it should, and hands them to the encoder.
class CTarget {
public:
    CTarget(double seconds, bool fades)
        : m_all(int64_t(seconds * Rate))
        , m_fadeBegin(fades
                  ? int64_t((seconds > FadeSeconds ? seconds - FadeSeconds : seconds * (1 - ShortFade)) * Rate)
                  : m_all)
    {
    }
    ~CTarget()
    {
        if (m_file && m_file->pb)
            avio_closep(&m_file->pb);
        avformat_free_context(m_file);
    }

    bool Begin(const char* path)
    {
        const std::string address = AddressOf(path);
        const AVCodec* codec = avcodec_find_encoder(AV_CODEC_ID_WMAV2);
        if (!codec || avformat_alloc_output_context2(&m_file, nullptr, "asf", address.c_str()) < 0)
            return false;
        m_encoder.reset(avcodec_alloc_context3(codec));
        m_encoder->sample_rate = Rate;
        m_encoder->sample_fmt = AV_SAMPLE_FMT_FLTP;
        m_encoder->bit_rate = BitRate;
        m_encoder->time_base = {1, Rate};
        av_channel_layout_default(&m_encoder->ch_layout, Channels);
        m_stream = avformat_new_stream(m_file, nullptr);
        if (!m_stream || avcodec_open2(m_encoder.get(), codec, nullptr) < 0
            || avcodec_parameters_from_context(m_stream->codecpar, m_encoder.get()) < 0)
            return false;
        m_stream->time_base = m_encoder->time_base;
        return avio_open(&m_file->pb, address.c_str(), AVIO_FLAG_WRITE) >= 0
            && avformat_write_header(m_file, nullptr) >= 0;
    }

    bool Put(const float* const* planes, int64_t count)
    {
        for (int64_t i = 0; i < count; ++i, ++m_taken) {
            const double volume = m_taken <= m_fadeBegin
                ? 1
                : std::max(0.0, double(m_all - m_taken) / double(std::max<int64_t>(m_all - m_fadeBegin, 1)));
            for (size_t channel = 0; channel < Channels; ++channel)
                m_waiting[channel].push_back(planes ? float(planes[channel][i] * volume) : 0);
            if (int(m_waiting[0].size()) == m_encoder->frame_size && !Encode())
                return false;
        }
        const int part = int(std::min<int64_t>(m_taken * 1000 / std::max<int64_t>(m_all, 1), 1000));
        if (part != m_told && (std::printf("%d\n", part) < 0 || std::fflush(stdout) != 0))
            return false;
        m_told = part;
        return true;
    }

    bool Finish()
    {
        if (!m_waiting[0].empty()) {
            for (auto& channel : m_waiting)
                channel.resize(size_t(m_encoder->frame_size));
            if (!Encode())
                return false;
        }
        return avcodec_send_frame(m_encoder.get(), nullptr) >= 0 && Write() && av_write_trailer(m_file) >= 0
            && avio_closep(&m_file->pb) >= 0;
    }

private:
    bool Encode()
    {
        const Frame frame(av_frame_alloc());
        frame->nb_samples = m_encoder->frame_size;
        frame->format = m_encoder->sample_fmt;
        frame->sample_rate = Rate;
        frame->pts = std::exchange(m_written, m_written + frame->nb_samples);
        av_channel_layout_copy(&frame->ch_layout, &m_encoder->ch_layout);
        if (av_frame_get_buffer(frame.get(), 0) < 0)
            return false;
        for (size_t channel = 0; channel < Channels; ++channel) {
            std::memcpy(frame->data[channel], m_waiting[channel].data(), m_waiting[channel].size() * sizeof(float));
            m_waiting[channel].clear();
        }
        return avcodec_send_frame(m_encoder.get(), frame.get()) >= 0 && Write();
    }

    bool Write()
    {
        const Packet packet(av_packet_alloc());
        while (avcodec_receive_packet(m_encoder.get(), packet.get()) >= 0) {
            packet->stream_index = m_stream->index;
            av_packet_rescale_ts(packet.get(), m_encoder->time_base, m_stream->time_base);
            if (av_interleaved_write_frame(m_file, packet.get()) < 0 || m_file->pb->error < 0)
                return false;
        }
        return true;
    }

    const int64_t m_all, m_fadeBegin;
    AVFormatContext* m_file = nullptr;
    AVStream* m_stream = nullptr;
    Codec m_encoder;
    std::array<std::vector<float>, Channels> m_waiting;
    int64_t m_taken = 0, m_written = 0;
    int m_told = -1;
};

// Its first seconds, with silence behind them when it is shorter.
bool Add(const char* path, double seconds, CTarget& target)
{
    const std::optional<Source> source = Open(path);
    const Codec decoder(source ? avcodec_alloc_context3(source->codec) : nullptr);
    if (!decoder || avcodec_parameters_to_context(decoder.get(), source->sound->codecpar) < 0
        || avcodec_open2(decoder.get(), source->codec, nullptr) < 0)
        return false;
    AVChannelLayout stereo;
    av_channel_layout_default(&stereo, Channels);
    Converter converter;
    int64_t left = int64_t(seconds * Rate);
    const auto take = [&](const AVFrame* frame) { // null: what the converter still holds
        if (frame && !converter) {
            SwrContext* made = nullptr;
            AVChannelLayout from{};
            if (frame->ch_layout.order == AV_CHANNEL_ORDER_UNSPEC)
                av_channel_layout_default(&from, frame->ch_layout.nb_channels);
            else
                av_channel_layout_copy(&from, &frame->ch_layout);
            const bool isMade = swr_alloc_set_opts2(&made, &stereo, AV_SAMPLE_FMT_FLTP, Rate, &from,
                                    AVSampleFormat(frame->format), frame->sample_rate, 0, nullptr)
                >= 0;
            converter.reset(made);
            if (!isMade || swr_init(made) < 0)
                return false;
        }
        if (!converter)
            return true;
        const int room = swr_get_out_samples(converter.get(), frame ? frame->nb_samples : 0);
        std::array<std::vector<float>, Channels> samples;
        std::array<uint8_t*, Channels> planes{};
        for (size_t channel = 0; channel < Channels; ++channel) {
            samples[channel].resize(size_t(std::max(room, 1)));
            planes[channel] = reinterpret_cast<uint8_t*>(samples[channel].data());
        }
        const int count = swr_convert(converter.get(), planes.data(), std::max(room, 1),
            frame ? const_cast<const uint8_t**>(frame->extended_data) : nullptr, frame ? frame->nb_samples : 0);
        if (count < 0)
            return false;
        const float* const made[] = {samples[0].data(), samples[1].data()};
        const int64_t used = std::min<int64_t>(count, left);
        left -= used;
        return target.Put(made, used);
    };

    const Packet packet(av_packet_alloc());
    const Frame frame(av_frame_alloc());
    bool isOver = false, hasSound = false;
    while (!isOver && left > 0) {
        isOver = av_read_frame(source->file.get(), packet.get()) < 0;
        if (isOver || packet->stream_index == source->sound->index)
            avcodec_send_packet(decoder.get(), isOver ? nullptr : packet.get()); // a damaged one is passed over
        av_packet_unref(packet.get());
        while (left > 0 && avcodec_receive_frame(decoder.get(), frame.get()) >= 0) {
            hasSound = true;
            if (!take(frame.get()))
                return false;
        }
    }
    if (left > 0 && !take(nullptr))
        return false;
    return hasSound && target.Put(nullptr, left);
}

int Mix(const char* path, int64_t endMs, bool fades, std::span<char*> files)
{
    std::vector<int64_t> lengths;
    int64_t all = 0;
    for (const char* file : files) {
        lengths.push_back(GetLength(file));
        if (lengths.back() < 0)
            return 1;
        all += lengths.back();
    }
    const bool isCut = endMs >= 0 && endMs < all;
    if (isCut)
        all = endMs;

    // Between two of them is half a second of silence; one alone gets it on both sides of its last note.
    const double pause = files.size() == 1 ? 1.0 : 0.5;
    std::vector<double> clips;
    double seconds = 0;
    for (int64_t placed = 0; const int64_t length : lengths) {
        if (placed >= all)
            break;
        clips.push_back(double(std::min(length, all - placed)) / 1000 + pause);
        seconds += clips.back();
        placed += length;
    }
    CTarget target(seconds, fades && isCut);
    if (clips.empty() || !target.Begin(path))
        return 1;
    for (size_t i = 0; i < clips.size(); ++i)
        if (!Add(files[i], clips[i], target))
            return 1;
    return target.Finish() ? 0 : 1;
}

void Limit(__rlimit_resource resource, rlim_t most)
{
    const rlimit limit{most, most};
    setrlimit(resource, &limit);
}

} // namespace

int main(int argc, char** argv)
{
    Limit(RLIMIT_CORE, 0);
#ifndef __SANITIZE_ADDRESS__ // which reserves terabytes of addresses
    Limit(RLIMIT_AS, 4ULL << 30);
#endif
    std::signal(SIGPIPE, SIG_IGN);
    av_log_set_level(AV_LOG_QUIET);
    const std::string what = argc > 1 ? argv[1] : "";
    if (what == "length") {
        for (int i = 2; i < argc; ++i)
            std::printf("%lld\n", static_cast<long long>(GetLength(argv[i])));
        return 0;
    }
    if (what == "mix" && argc > 5)
        return Mix(argv[2], std::atoll(argv[3]), std::atoi(argv[4]) != 0, std::span(argv + 5, argv + argc));
    std::fputs("orv-mixer is started by MirellDesk, not by hand.\n", stderr);
    return 2;
}
