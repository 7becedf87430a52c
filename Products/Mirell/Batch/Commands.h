// The commands of the batch tools.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

namespace Topic {
inline constexpr int BatchConvert = 300, BatchResize = 3500;
}

// clang-format off
ORV_COMMAND(2043, ConvertFormat, "Save the selected pictures in another format\n&Convert format…", .keys = "Ctrl+Alt+C")
ORV_COMMAND(2045, ResizePictures, "Give the selected pictures another size\nResi&ze…", .keys = "Ctrl+Alt+S")

// In View, for the picture that is shown
ORV_COMMAND(2268, ConvertPicture, "Save this picture in another format\n&Convert format…")
ORV_COMMAND(21852, ResizeThisPicture, "Save this picture in another size\n&Resize…")
