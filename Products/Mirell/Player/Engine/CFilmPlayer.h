// CFilmPlayer: plays one open file, and draws the frames of a film into memory that it is given.
//
// It belongs into a process of its own: what others have made of a film may crash any decoder. One thread uses it,
// which waits for WakeUp() to be readable and then asks TakeNews().
#pragma once

#include "Products/Mirell/Player/Engine/PlayerProtocol.h"

#include <memory>
#include <optional>
#include <vector>

struct mpv_event;
struct mpv_handle;
struct mpv_render_context;

namespace orv {

class CFilmPlayer {
public:
    CFilmPlayer();
    ~CFilmPlayer();
    CFilmPlayer(const CFilmPlayer&) = delete;
    CFilmPlayer& operator=(const CFilmPlayer&) = delete;

    void Open(int file); // which stays the caller's; it waits at the first frame

    void SetPlaying(bool on);
    void Seek(double seconds);
    void SetMuted(bool muted);
    void SetVolume(double volume); // 0 to 1

    [[nodiscard]] int WakeUp() const { return m_wakeUp; }
    struct News {
        std::optional<FilmFacts> opened;
        std::optional<double> position;
        std::optional<PlayFailure> failure;
        bool hasFrame = false, hasEnded = false;
    };
    [[nodiscard]] News TakeNews();
    void AskPosition(); // it comes as news, when the player has time for it

    // The newest frame, upright and in just this size.
    bool Draw(uint8_t* to, FrameSize size, size_t bytesPerLine);
    void SkipFrame(); // for a film that is faster than its spectator

private:
    void TakeEvent(const mpv_event& event, News& news);
    void ReadFacts(News& news);
    void MapBrightness();
    [[nodiscard]] double GetNumber(const char* property) const;
    void Tell(const char* property, int format, void* value);

    int m_wakeUp = -1;
    mpv_handle* m_player = nullptr;
    mpv_render_context* m_screen = nullptr;
    int m_turnDegrees = 0; // clockwise
    bool m_isAtEnd = false, m_isAsked = false, m_isMapped = false, m_hasPicture = false;
    std::vector<uint8_t> m_lying; // a frame before it is turned
};

} // namespace orv
