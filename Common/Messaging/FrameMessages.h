// What MirellReel, the picture frames on the desktop, is asked for by other programs.
#pragma once

#include <cstdint>

enum class FrameMessage : int32_t {
    ShowFolder = 9, // in a new frame; the payload is the folder's path in bytes. Refused when there is no room for one
    ComeForward = 10, // a later start: people look for the frames
};
