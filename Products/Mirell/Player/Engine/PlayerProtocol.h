// What a program and its player tell each other. Each message is an enumerator and one of these records.
//
// Frames lie in memory that both see. The program keeps each as long as it draws it; while it keeps all of them, the
// player leaves frames out.
#pragma once

#include <cstddef>
#include <cstdint>

namespace orv {

// The open files that a player is born with.
constexpr int PlayerSocket = 3, PlayerMemory = 4, PlayerFile = 5;

constexpr uint32_t FrameSlots = 3;
constexpr uint32_t MaxFrameWidth = 7680, MaxFrameHeight = 4320;
constexpr size_t FrameSlotSize = size_t(MaxFrameWidth) * MaxFrameHeight * 4; // only what is written takes memory

enum class PlayerOrder : uint32_t {
    Play,      // double: 1 or 0
    Seek,      // double: seconds
    Mute,      // double: 1 or 0
    Volume,    // double: 0 to 1
    FrameSize, // FrameSize: nothing is drawn before it comes
    FreeSlot   // uint32_t
};

struct FrameSize {
    uint32_t width, height;
};

enum class PlayerNews : uint32_t {
    Opened,   // FilmFacts; again when the size of the picture changes
    Frame,    // FrameReady
    Position, // double: seconds; several times a second, so that silence means a player that hangs
    Ended,    // the last frame stays; after an order to play it begins again
    Failed    // PlayFailure, and nothing more comes
};

struct FilmFacts {
    double seconds; // 0: not known
    FrameSize size; // upright, with square pixels; 0 × 0: only sound
};

struct FrameReady {
    uint32_t slot;
    FrameSize size;
    uint32_t bytesPerLine; // each pixel as 0xFFRRGGBB
};

enum class PlayFailure : uint32_t {
    NoPlayer, // it, or the library that it needs, isn't installed
    Unreadable,
    NoCodec,
    Crashed // or hangs
};

} // namespace orv
