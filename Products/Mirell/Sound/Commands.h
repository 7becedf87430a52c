// The commands for sounds and audio notes.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2493, PlaySound, "&Play")
ORV_COMMAND(2189, StopSound, "&Stop")
ORV_COMMAND(2171, ToggleSound, "Play &or stop")
ORV_COMMAND(2191, RemoveAudioNote, "Take what was spoken away from the picture\n&Remove the audio note")
