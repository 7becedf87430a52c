// CGifStream: walks through the frames of a GIF file and, when wanted, through their pixels.
#pragma once

#include "Common/Codecs/CInput.h"

#include <gif_lib.h>

#include <array>
#include <string>

namespace orv {

struct GifFrame {
    uint32_t x = 0, y = 0, width = 0, height = 0;
    uint32_t delayMs = 0;
    int disposal = 0;     // DISPOSE_...
    int transparent = -1; // colour number
    bool interlaced = false;
};

class CGifStream {
public:
    explicit CGifStream(const CInput& input);
    ~CGifStream();
    CGifStream(const CGifStream&) = delete;
    CGifStream& operator=(const CGifStream&) = delete;

    [[nodiscard]] bool IsOpen() const { return m_gif; }
    [[nodiscard]] uint32_t Width() const { return uint32_t(m_gif->SWidth); }
    [[nodiscard]] uint32_t Height() const { return uint32_t(m_gif->SHeight); }
    [[nodiscard]] uint32_t Loops() const { return m_loops; } // 0 = for ever; known behind the first frame's header

    // False behind the last frame, and when the file ends before it should.
    bool NextFrame(GifFrame& frame);

    // After NextFrame: the colours of the frame as 0xAARRGGBB, and its rows from the first line on, one call each.
    // Without these calls the pixels are skipped.
    [[nodiscard]] std::array<uint32_t, 256> Colours() const;
    bool ReadLine(uint8_t* to, uint32_t width);

private:
    void ReadExtension(GifFrame& frame);
    bool SkipPixels();

    const CInput& m_input;
    uint64_t m_position = 0;
    GifFileType* m_gif = nullptr;
    uint32_t m_loops = 1;
    bool m_inFrame = false; // its pixels haven't been read
};

} // namespace orv
