// The sound server that all desktops have. Each call has a connection and a loop of its own, so none waits for another.
#include "Products/Mirell/AudioNotes/ISoundServer.h"

#include <pulse/pulseaudio.h>

#include <algorithm>
#include <chrono>
#include <memory>
#include <utility>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto s_patience = 5s;       // for answers
constexpr pa_usec_t s_piece = 40'000; // of sound at a time
constexpr auto s_underWay = 2 * 40ms; // what was spoken before the end is still to come

class CConnection {
public:
    CConnection()
    {
        if (m_context && pa_context_connect(m_context.get(), nullptr, PA_CONTEXT_NOFLAGS, nullptr) >= 0)
            m_isReady = Wait([&] { return pa_context_get_state(m_context.get()) == PA_CONTEXT_READY; });
    }
    ~CConnection()
    {
        if (m_context)
            pa_context_disconnect(m_context.get());
    }
    CConnection(const CConnection&) = delete;
    CConnection& operator=(const CConnection&) = delete;

    [[nodiscard]] bool IsReady() const { return m_isReady; }
    [[nodiscard]] pa_context* Context() const { return m_context.get(); }
    [[nodiscard]] orv::Result<> Fail(const char* what) const
    {
        return orv::Failure(std::string(what) + ": " + pa_strerror(m_context ? pa_context_errno(m_context.get()) : 0));
    }

    // False: the server has gone.
    bool Step()
    {
        return pa_mainloop_prepare(m_loop.get(), 20'000) >= 0 && pa_mainloop_poll(m_loop.get()) >= 0
            && pa_mainloop_dispatch(m_loop.get()) >= 0 && PA_CONTEXT_IS_GOOD(pa_context_get_state(m_context.get()));
    }
    template<class Done>
    bool Wait(Done done)
    {
        for (const auto end = Clock::now() + s_patience; Clock::now() < end;) {
            if (done())
                return true;
            if (!Step())
                return false;
        }
        return false;
    }
    bool Finish(pa_operation* operation)
    {
        const std::unique_ptr<pa_operation, decltype(&pa_operation_unref)> held(operation, pa_operation_unref);
        return operation && Wait([&] { return pa_operation_get_state(operation) != PA_OPERATION_RUNNING; });
    }

private:
    std::unique_ptr<pa_mainloop, decltype(&pa_mainloop_free)> m_loop{pa_mainloop_new(), pa_mainloop_free};
    std::unique_ptr<pa_context, decltype(&pa_context_unref)> m_context{
        pa_context_new(pa_mainloop_get_api(m_loop.get()), "MirellDesk"), pa_context_unref};
    bool m_isReady = false;
};

class CStream {
public:
    CStream(CConnection& connection, const SoundFormat& format, const char* name)
        : m_connection(connection)
        , m_spec{PA_SAMPLE_S16LE, static_cast<uint32_t>(format.rate), static_cast<uint8_t>(format.channels)}
        , m_stream(pa_stream_new(connection.Context(), name, &m_spec, nullptr), pa_stream_unref)
    {
    }
    ~CStream()
    {
        if (m_stream)
            pa_stream_disconnect(m_stream.get());
    }
    CStream(const CStream&) = delete;
    CStream& operator=(const CStream&) = delete;

    [[nodiscard]] pa_stream* Get() const { return m_stream.get(); }
    [[nodiscard]] size_t FrameSize() const { return pa_frame_size(&m_spec); }
    [[nodiscard]] pa_buffer_attr Buffer() const
    {
        const auto piece = static_cast<uint32_t>(pa_usec_to_bytes(s_piece, &m_spec));
        return {UINT32_MAX, 4 * piece, UINT32_MAX, UINT32_MAX, piece};
    }
    bool Open(int connected)
    {
        return connected >= 0
            && m_connection.Wait([&] { return pa_stream_get_state(m_stream.get()) != PA_STREAM_CREATING; }) && IsOpen();
    }
    [[nodiscard]] bool IsOpen() const { return pa_stream_get_state(m_stream.get()) == PA_STREAM_READY; }

private:
    CConnection& m_connection;
    const pa_sample_spec m_spec;
    std::unique_ptr<pa_stream, decltype(&pa_stream_unref)> m_stream;
};

class CPulseServer final : public ISoundServer {
    orv::Result<std::vector<SoundSource>> ListSources() override
    {
        CConnection connection;
        if (!connection.IsReady())
            return tl::unexpected(connection.Fail("connect").error());
        struct Found {
            std::vector<SoundSource> sources, monitors;
            std::string usual;
        } found;
        const auto takeServer = [](pa_context*, const pa_server_info* info, void* to) {
            if (info && info->default_source_name)
                static_cast<Found*>(to)->usual = info->default_source_name;
        };
        const auto takeSource = [](pa_context*, const pa_source_info* info, int, void* to) {
            auto& all = *static_cast<Found*>(to);
            if (info)
                (info->monitor_of_sink == PA_INVALID_INDEX ? all.sources : all.monitors)
                    .push_back({info->name, info->description, false});
        };
        if (!connection.Finish(pa_context_get_server_info(connection.Context(), takeServer, &found))
            || !connection.Finish(pa_context_get_source_info_list(connection.Context(), takeSource, &found)))
            return tl::unexpected(connection.Fail("list sources").error());
        std::ranges::move(found.monitors, std::back_inserter(found.sources));
        for (SoundSource& source : found.sources)
            source.isUsual = source.id == found.usual;
        return std::move(found.sources);
    }

    orv::Result<> Record(const std::string& source, const SoundFormat& format, const Take& take) override
    {
        CConnection connection;
        if (!connection.IsReady())
            return connection.Fail("connect");
        CStream stream(connection, format, "Audio note");
        const pa_buffer_attr buffer = stream.Buffer();
        // Its place isn't taken by another microphone, which may hear nothing.
        if (!stream.Get()
            || !stream.Open(pa_stream_connect_record(stream.Get(), source.empty() ? nullptr : source.c_str(), &buffer,
                pa_stream_flags_t(PA_STREAM_ADJUST_LATENCY | PA_STREAM_DONT_MOVE))))
            return connection.Fail("record");
        Clock::time_point end = Clock::time_point::max();
        while (Clock::now() < end) {
            if (!connection.Step() || !stream.IsOpen())
                return connection.Fail("record");
            bool goesOn = take({});
            while (pa_stream_readable_size(stream.Get()) > 0) {
                const void* data = nullptr;
                size_t size = 0;
                if (pa_stream_peek(stream.Get(), &data, &size) < 0 || size == 0)
                    break;
                if (data) // else a hole
                    goesOn = take({static_cast<const int16_t*>(data), size / sizeof(int16_t)});
                pa_stream_drop(stream.Get());
            }
            if (!goesOn && end == Clock::time_point::max())
                end = Clock::now() + s_underWay;
        }
        return {};
    }

    orv::Result<> Play(const CSoundClip& clip, const FrameRange& range, const GoesOn& goesOn) override
    {
        CConnection connection;
        if (!connection.IsReady())
            return connection.Fail("connect");
        CStream stream(connection, clip.Format(), "Audio note");
        const pa_buffer_attr buffer = stream.Buffer();
        if (!stream.Get()
            || !stream.Open(pa_stream_connect_playback(stream.Get(), nullptr, &buffer,
                pa_stream_flags_t(
                    PA_STREAM_ADJUST_LATENCY | PA_STREAM_INTERPOLATE_TIMING | PA_STREAM_AUTO_TIMING_UPDATE),
                nullptr, nullptr)))
            return connection.Fail("play");
        const auto* const bytes = reinterpret_cast<const char*>(clip.Samples().data());
        size_t next = static_cast<size_t>(range.first) * stream.FrameSize();
        const size_t end = static_cast<size_t>(std::min(range.end, clip.FrameCount())) * stream.FrameSize();
        pa_operation* drained = nullptr;
        for (int64_t frame = range.first; goesOn(frame);) {
            if (drained && pa_operation_get_state(drained) != PA_OPERATION_RUNNING)
                break;
            const size_t room = pa_stream_writable_size(stream.Get());
            if (const size_t count = std::min(room == size_t(-1) ? 0 : room, end - next); count > 0) {
                if (pa_stream_write(stream.Get(), bytes + next, count, nullptr, 0, PA_SEEK_RELATIVE) < 0)
                    return connection.Fail("play");
                next += count;
            }
            if (next == end && !drained)
                drained = pa_stream_drain(stream.Get(), nullptr, nullptr);
            if (!connection.Step() || !stream.IsOpen())
                return connection.Fail("play");
            pa_usec_t heard = 0;
            if (pa_stream_get_time(stream.Get(), &heard) >= 0)
                frame = std::min(
                    range.first + static_cast<int64_t>(heard * uint64_t(clip.Format().rate) / 1'000'000), range.end);
        }
        if (drained)
            pa_operation_unref(drained);
        return {};
    }
};

} // namespace

extern "C" [[gnu::visibility("default")]] ISoundServer* MakeSoundServer()
{
    static CPulseServer s_server;
    return &s_server;
}
