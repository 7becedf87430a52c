// DecodeParams: what a caller wants of a decode. A new record asks for the whole picture in 24 bits.
#pragma once

#include <functional>

namespace orv {

enum class DecodeMode : int {
    Embedded = 0, // the preview inside the file, however small; without one like Thumbnail
    Normal = 1,
    Display = 2,
    Thumbnail = 3,  // a preview inside the file will do, when it is large enough and shows the same picture
    RawPreview = 4, // the camera's own rendering; without one, the RAW data at half size
    RawForDng = 5,
    RawFast = 6,
};

// Called during a decode with the part that is done; false stops it.
using DecodeProgress = std::function<bool(int done, int total)>;

struct DecodeParams {
    // The picture is fitted into this box and never enlarged; 0 = its own size.
    int width = 0, height = 0;

    int bitsPerPixel = 24; // 24, 16 or 8; 32 together with keepAlpha
    int reductionMode = 1; // how colours are reduced for 8 and 16 bits: 0 to 3
    double gamma = 1;
    bool paletteOutput = false; // with 8 bits per pixel: always reduce to a palette

    bool allPages = false; // every page, not only the current one
    bool keepAlpha = false;
    bool deepOutput = false; // keep 16 bits a channel
    int targetArea = 0;      // for drawings: scale them to about this many pixels

    DecodeMode mode = DecodeMode::Normal;
    bool exactSize = true;        // false: a thumbnail may come a little larger than the box, at its decoder's own size
    bool rawForDevelop = false;   // RAW data without develop processing
    bool keepDecoderSize = false; // no resampling after the decoder

    DecodeProgress progress;
};

using DecodeRequest = DecodeParams;

} // namespace orv

namespace RImage {

// Asked between the steps of a decode, from the thread that decodes and from the one that watches the helper.
class CDecodeImageCancel {
public:
    virtual ~CDecodeImageCancel() = default;
    [[nodiscard]] virtual bool IsCancelled() const { return false; }
};

} // namespace RImage
