// The commands that record and play actions.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(29802, ActionsBrowser, "See what your actions make of the selected pictures, and run them\n&All actions…", .icon = "lightning-charge", .keys = "Ctrl+F11")
ORV_COMMAND(23361, ActionsPane, "Actions", .icon = "lightning-charge", .keys = "Ctrl+F11")
ORV_COMMAND(29257, RecordAction, "Record what you do now, to play it on other pictures\n&Record an action", .icon = "record-circle")
ORV_COMMAND(29256, StopRecording, "End the recording, and name the action\n&Stop recording", .icon = "stop-circle")
ORV_COMMAND(29671, RecordingPane, "Record actions")
