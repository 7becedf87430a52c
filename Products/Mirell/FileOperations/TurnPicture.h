// Turns one picture, whatever its format: its file, or the settings that its sidecar has.
#pragma once

#include "Products/Mirell/FileOperations/CImageProcessingErrorLog.h"

#include <optional>
#include <stop_token>

class IDirEntry;

struct TurnOutcome {
    std::optional<CImageProcessingErrorLog::Entry> fault = {}; // none also when it was stopped
    bool endsAll = false; // the person doesn't go on without originals, and would be asked for each picture
};

// Clockwise. 0 stores the pixels as the camera's mark says they are meant. On a worker.
[[nodiscard]] TurnOutcome TurnPicture(IDirEntry& picture, int degrees, const std::stop_token& quit);
