// What the tips of the Media list tell.
#pragma once

#include "Common/Settings/ModeOptions.h"
#include "Products/Mirell/FileList/InfoLines.h"

[[nodiscard]] std::vector<orv::CTilesInfo> GetMediaTipItems(const orv::CMediaModeOptions& options);

[[nodiscard]] inline TipChoice GetMediaTipChoice(const orv::CMediaModeOptions& options)
{
    return ReadTipChoice(options, GetMediaTipItems(options));
}
