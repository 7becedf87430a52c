// The pictures of the desktop's screen saver, with their texts: chosen in the main program, shown by Mirell.scr.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

#include <vector>

struct SaverPicture {
    QString path, header = {}, footer = {}; // texts as they are shown

    bool operator==(const SaverPicture&) const = default;
};

[[nodiscard]] std::vector<SaverPicture> ReadSaverPictures(); // none when there is no such file, or another one
[[nodiscard]] orv::Result<> WriteSaverPictures(const std::vector<SaverPicture>& pictures);
