// The command of the editor of audio notes.
#pragma once

#include "Products/Mirell/Sound/Commands.h"

// clang-format off
ORV_COMMAND(2190, EditAudioNote, "Record what you want to say about the picture, or change it\nAudio &note…", .icon = "mic")
// clang-format on

namespace Topic {
inline constexpr int AudioNotes = 200;
}
