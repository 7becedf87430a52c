// The pictures of the desktop's screen saver, with their texts: chosen in the main program, shown by Mirell.scr.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

#include <optional>
#include <vector>

struct SaverPicture {
    QString path, header = {}, footer = {}; // texts as they are shown

    bool operator==(const SaverPicture&) const = default;
};

// None when there is no such file, or another one. Nothing when it can't be read now: whoever writes it then loses
// them.
[[nodiscard]] std::optional<std::vector<SaverPicture>> ReadSaverPictures();
[[nodiscard]] orv::Result<> WriteSaverPictures(const std::vector<SaverPicture>& pictures);
