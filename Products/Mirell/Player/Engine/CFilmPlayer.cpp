#include "Products/Mirell/Player/Engine/CFilmPlayer.h"

#include <dlfcn.h>
#include <mpv/client.h>
#include <mpv/render.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <span>
#include <string>
#include <string_view>
#include <utility>

namespace orv {

namespace {

// The functions of the library that are used here.
struct Mpv {
    decltype(&mpv_create) create;
    decltype(&mpv_initialize) initialize;
    decltype(&mpv_terminate_destroy) terminateDestroy;
    decltype(&mpv_set_option_string) setOption;
    decltype(&mpv_command_async) command;
    decltype(&mpv_set_property_async) setProperty;
    decltype(&mpv_get_property) getProperty;
    decltype(&mpv_get_property_string) getText;
    decltype(&mpv_get_property_async) askProperty;
    decltype(&mpv_observe_property) observe;
    decltype(&mpv_wait_event) waitEvent;
    decltype(&mpv_set_wakeup_callback) setWakeUp;
    decltype(&mpv_free) free;
    decltype(&mpv_render_context_create) createScreen;
    decltype(&mpv_render_context_free) freeScreen;
    decltype(&mpv_render_context_set_update_callback) setUpdate;
    decltype(&mpv_render_context_update) update;
    decltype(&mpv_render_context_render) render;
};

const Mpv* Load()
{
    static const Mpv* const s_mpv = []() -> const Mpv* {
        void* library = dlopen("libmpv.so.2", RTLD_LAZY | RTLD_LOCAL);
        if (!library)
            return nullptr;
        static Mpv mpv;
        bool isWhole = true;
        const auto find = [&](auto& function, const char* name) {
            function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(library, name));
            isWhole &= function != nullptr;
        };
        find(mpv.create, "mpv_create");
        find(mpv.initialize, "mpv_initialize");
        find(mpv.terminateDestroy, "mpv_terminate_destroy");
        find(mpv.setOption, "mpv_set_option_string");
        find(mpv.command, "mpv_command_async");
        find(mpv.setProperty, "mpv_set_property_async");
        find(mpv.getProperty, "mpv_get_property");
        find(mpv.getText, "mpv_get_property_string");
        find(mpv.askProperty, "mpv_get_property_async");
        find(mpv.observe, "mpv_observe_property");
        find(mpv.waitEvent, "mpv_wait_event");
        find(mpv.setWakeUp, "mpv_set_wakeup_callback");
        find(mpv.free, "mpv_free");
        find(mpv.createScreen, "mpv_render_context_create");
        find(mpv.freeScreen, "mpv_render_context_free");
        find(mpv.setUpdate, "mpv_render_context_set_update_callback");
        find(mpv.update, "mpv_render_context_update");
        find(mpv.render, "mpv_render_context_render");
        return isWhole ? &mpv : nullptr;
    }();
    return s_mpv;
}

// It reads this file and nothing else: no settings, scripts, subtitles beside it, addresses that it names.
constexpr const char* s_options[][2] = {
    {"config", "no"},
    {"load-scripts", "no"},
    {"ytdl", "no"},
    {"osc", "no"},
    {"access-references", "no"},
    {"sub-auto", "no"},
    {"audio-file-auto", "no"},
    {"cover-art-auto", "no"},
    {"resume-playback", "no"},
    {"input-default-bindings", "no"},
    {"input-media-keys", "no"},
    {"terminal", "no"},
    {"vo", "libmpv"},
    {"sw-fast", "yes"},
    {"video-timing-offset", "0"}, // frames are told when they are due
    {"video-rotate", "no"},       // the library aborts on turned films; Draw turns them
    {"hwdec", "auto-copy-safe"},
    {"audio-fallback-to-null", "yes"}, // without a sound device films go on, silently
    {"audio-client-name", "MirellDesk"},
    {"demuxer-max-bytes", "64MiB"},
    {"keep-open", "yes"},
    {"keep-open-pause", "no"},
    {"pause", "yes"},
};

void Ring(void* wakeUp)
{
    const uint64_t one = 1;
    static_cast<void>(!write(int(reinterpret_cast<intptr_t>(wakeUp)), &one, sizeof one));
}

// Turns clockwise; `width` and `height` are those of the result.
void Turn(const uint32_t* from, size_t fromStride, uint32_t* to, size_t toStride, int width, int height, int degrees)
{
    constexpr int tile = 32; // both sides stay in the cache
    for (int top = 0; top < height; top += tile)
        for (int left = 0; left < width; left += tile)
            for (int y = top; y < std::min(top + tile, height); ++y)
                for (int x = left; x < std::min(left + tile, width); ++x) {
                    const size_t fromX = size_t(degrees == 90 ? y : degrees == 180 ? width - 1 - x : height - 1 - y);
                    const size_t fromY = size_t(degrees == 90 ? width - 1 - x : degrees == 180 ? height - 1 - y : x);
                    to[size_t(y) * toStride + size_t(x)] = from[fromY * fromStride + fromX];
                }
}

} // namespace

CFilmPlayer::CFilmPlayer()
    : m_wakeUp(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK))
{
    const Mpv* mpv = Load();
    if (!mpv || !(m_player = mpv->create()))
        return;
    for (const auto& [name, value] : s_options)
        mpv->setOption(m_player, name, value);
    const char* kind = MPV_RENDER_API_TYPE_SW;
    mpv_render_param how[]
        = {{MPV_RENDER_PARAM_API_TYPE, const_cast<char*>(kind)}, {MPV_RENDER_PARAM_INVALID, nullptr}};
    if (mpv->initialize(m_player) < 0 || mpv->createScreen(&m_screen, m_player, how) < 0) {
        mpv->terminateDestroy(std::exchange(m_player, nullptr));
        return;
    }
    void* const bell = reinterpret_cast<void*>(intptr_t(m_wakeUp));
    mpv->setWakeUp(m_player, Ring, bell);
    mpv->setUpdate(m_screen, Ring, bell);
    mpv->observe(m_player, 0, "eof-reached", MPV_FORMAT_FLAG);
}

CFilmPlayer::~CFilmPlayer()
{
    if (m_screen)
        Load()->freeScreen(m_screen);
    if (m_player)
        Load()->terminateDestroy(m_player);
    close(m_wakeUp);
}

void CFilmPlayer::Open(int file)
{
    const std::string address = "fd://" + std::to_string(file);
    const char* command[] = {"loadfile", address.c_str(), nullptr};
    if (m_player)
        Load()->command(m_player, 0, command);
    else
        Ring(reinterpret_cast<void*>(intptr_t(m_wakeUp))); // the news is the failure
}

// ---- Orders

void CFilmPlayer::Tell(const char* property, int format, void* value)
{
    if (m_player)
        Load()->setProperty(m_player, 0, property, mpv_format(format), value);
}

void CFilmPlayer::SetPlaying(bool on)
{
    if (on && m_isAtEnd)
        Seek(0);
    int isPaused = !on;
    Tell("pause", MPV_FORMAT_FLAG, &isPaused);
}

void CFilmPlayer::Seek(double seconds)
{
    const std::string where = std::to_string(std::isfinite(seconds) ? std::max(seconds, 0.0) : 0.0);
    const char* command[] = {"seek", where.c_str(), "absolute+exact", nullptr};
    m_isAtEnd = false;
    if (m_player)
        Load()->command(m_player, 0, command);
}

void CFilmPlayer::SetMuted(bool muted)
{
    int value = muted;
    Tell("mute", MPV_FORMAT_FLAG, &value);
}

void CFilmPlayer::SetVolume(double volume)
{
    double percent = std::clamp(volume, 0.0, 1.0) * 100;
    Tell("volume", MPV_FORMAT_DOUBLE, &percent);
}

// ---- News

CFilmPlayer::News CFilmPlayer::TakeNews()
{
    uint64_t count = 0;
    static_cast<void>(!read(m_wakeUp, &count, sizeof count));
    News news;
    if (!m_player) {
        news.failure = PlayFailure::NoPlayer;
        return news;
    }
    for (;;) {
        const mpv_event* event = Load()->waitEvent(m_player, 0);
        if (event->event_id == MPV_EVENT_NONE)
            break;
        TakeEvent(*event, news);
    }
    news.hasFrame = Load()->update(m_screen) & MPV_RENDER_UPDATE_FRAME;
    m_hasPicture |= news.hasFrame;
    if (news.hasEnded && !m_hasPicture && GetNumber("current-tracks/video/id") > 0) // a cut file tells its length, too
        news.failure = PlayFailure::Unreadable;
    return news;
}

void CFilmPlayer::TakeEvent(const mpv_event& event, News& news)
{
    const auto* property = static_cast<const mpv_event_property*>(event.data);
    switch (event.event_id) {
    case MPV_EVENT_FILE_LOADED:
    case MPV_EVENT_VIDEO_RECONFIG:
        ReadFacts(news);
        break;
    case MPV_EVENT_PROPERTY_CHANGE:
        if (property->format != MPV_FORMAT_FLAG)
            break;
        m_isAtEnd = *static_cast<const int*>(property->data);
        news.hasEnded = m_isAtEnd;
        break;
    case MPV_EVENT_GET_PROPERTY_REPLY:
        m_isAsked = false;
        news.position = event.error >= 0 && property->format == MPV_FORMAT_DOUBLE
            ? *static_cast<const double*>(property->data)
            : 0; // nothing is open yet
        break;
    case MPV_EVENT_END_FILE: // only after a failure: the last frame would stay
        news.failure = static_cast<const mpv_event_end_file*>(event.data)->error == MPV_ERROR_NOTHING_TO_PLAY
            ? PlayFailure::NoCodec
            : PlayFailure::Unreadable;
        break;
    default:
        break;
    }
}

double CFilmPlayer::GetNumber(const char* property) const
{
    double value = 0;
    return Load()->getProperty(m_player, property, MPV_FORMAT_DOUBLE, &value) >= 0 ? value : 0;
}

void CFilmPlayer::ReadFacts(News& news)
{
    FilmFacts facts{GetNumber("duration"), {uint32_t(GetNumber("dwidth")), uint32_t(GetNumber("dheight"))}};
    m_turnDegrees = (int(GetNumber("current-tracks/video/demux-rotation")) / 90 * 90 % 360 + 360) % 360;
    if (m_turnDegrees % 180)
        std::swap(facts.size.width, facts.size.height);
    MapBrightness();
    news.opened = facts;
}

// Films for bright screens would look washed out on others.
void CFilmPlayer::MapBrightness()
{
    char* const text = Load()->getText(m_player, "video-params/gamma");
    const std::string_view curve = text ? text : "";
    if (!m_isMapped && (curve == "pq" || curve == "hlg")) {
        m_isMapped = true;
        const char* filters = "lavfi=[zscale=t=linear:npl=100,format=gbrpf32le,zscale=p=bt709,tonemap=hable:desat=0,"
                              "zscale=t=bt709:m=bt709:r=tv,format=yuv420p]";
        Tell("vf", MPV_FORMAT_STRING, &filters);
    }
    Load()->free(text);
}

void CFilmPlayer::AskPosition()
{
    if (m_player && !std::exchange(m_isAsked, true))
        Load()->askProperty(m_player, 0, "time-pos", MPV_FORMAT_DOUBLE);
}

// ---- Frames

bool CFilmPlayer::Draw(uint8_t* to, FrameSize size, size_t bytesPerLine)
{
    const bool isSideways = m_turnDegrees % 180;
    int drawn[] = {int(isSideways ? size.height : size.width), int(isSideways ? size.width : size.height)};
    size_t stride = m_turnDegrees ? (size_t(drawn[0]) * 4 + 63) / 64 * 64 : bytesPerLine;
    if (m_turnDegrees)
        m_lying.resize(stride * size_t(drawn[1]) + 64);
    void* pixels = to;
    if (size_t room = m_lying.size(); m_turnDegrees) {
        pixels = m_lying.data();
        std::align(64, stride * size_t(drawn[1]), pixels, room);
    }
    int waits = 0;
    const char* format = "bgr0";
    mpv_render_param how[]
        = {{MPV_RENDER_PARAM_SW_SIZE, drawn}, {MPV_RENDER_PARAM_SW_FORMAT, const_cast<char*>(format)},
            {MPV_RENDER_PARAM_SW_STRIDE, &stride}, {MPV_RENDER_PARAM_SW_POINTER, pixels},
            {MPV_RENDER_PARAM_BLOCK_FOR_TARGET_TIME, &waits}, {MPV_RENDER_PARAM_INVALID, nullptr}};
    if (!m_screen || Load()->render(m_screen, how) < 0)
        return false;

    auto* const rows = reinterpret_cast<uint32_t*>(to);
    if (m_turnDegrees)
        Turn(static_cast<const uint32_t*>(pixels), stride / 4, rows, bytesPerLine / 4, int(size.width),
            int(size.height), m_turnDegrees);
    for (size_t y = 0; y < size.height; ++y) // the fourth byte is anything
        for (uint32_t& pixel : std::span(rows + y * (bytesPerLine / 4), size.width))
            pixel |= 0xFF000000;
    return true;
}

void CFilmPlayer::SkipFrame()
{
    int skips = 1, waits = 0;
    mpv_render_param how[] = {{MPV_RENDER_PARAM_SKIP_RENDERING, &skips},
        {MPV_RENDER_PARAM_BLOCK_FOR_TARGET_TIME, &waits}, {MPV_RENDER_PARAM_INVALID, nullptr}};
    if (m_screen)
        Load()->render(m_screen, how);
}

} // namespace orv
