// The formats that a pixel buffer can have, with the numbers that plug-in modules and stored data use too.
#pragma once

namespace orv {

enum PixelFormat : int {
    FormatNone = 0,
    FormatRGB555 = 37, // 16 bits, blue lowest
    FormatBGR24 = 40,  // bytes blue, green, red
    FormatRGBA64 = 48, // 16-bit words red, green, blue, alpha
    FormatGray1 = 65,  // up to 8 bits: indexes into a colour table of greys ...
    FormatGray4 = 68,
    FormatGray8 = 72,
    FormatGray16 = 80,
    FormatPalette1 = 129, // ... or of colours
    FormatPalette4 = 132,
    FormatPalette8 = 136,
    FormatBGRA32 = 296, // bytes blue, green, red, straight alpha
};

} // namespace orv
