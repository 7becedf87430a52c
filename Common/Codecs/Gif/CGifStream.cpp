#include "Common/Codecs/Gif/CGifStream.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace orv {

CGifStream::CGifStream(const CInput& input)
    : m_input(input)
{
    int error = 0;
    m_gif = DGifOpen(
        this,
        [](GifFileType* gif, GifByteType* to, int count) {
            auto& self = *static_cast<CGifStream*>(gif->UserData);
            const size_t got = self.m_input.ReadAt(self.m_position, to, size_t(count));
            self.m_position += got;
            return int(got);
        },
        &error);
}

CGifStream::~CGifStream()
{
    int error = 0;
    if (m_gif)
        DGifCloseFile(m_gif, &error);
}

void CGifStream::ReadExtension(GifFrame& frame)
{
    int code = 0;
    GifByteType* block = nullptr; // its first byte is its length
    if (DGifGetExtension(m_gif, &code, &block) != GIF_OK)
        return;
    GraphicsControlBlock control{};
    if (code == GRAPHICS_EXT_FUNC_CODE && block && DGifExtensionToGCB(block[0], block + 1, &control) == GIF_OK) {
        frame.delayMs = uint32_t(control.DelayTime) * 10;
        frame.disposal = control.DisposalMode;
        frame.transparent = control.TransparentColor;
    }
    const bool isLooping = code == APPLICATION_EXT_FUNC_CODE && block && block[0] == 11
        && (std::memcmp(block + 1, "NETSCAPE2.0", 11) == 0 || std::memcmp(block + 1, "ANIMEXTS1.0", 11) == 0);
    while (block && DGifGetExtensionNext(m_gif, &block) == GIF_OK)
        if (isLooping && block && block[0] == 3 && block[1] == 1) {
            const uint32_t repeats = uint32_t(block[2]) | uint32_t(block[3]) << 8;
            m_loops = repeats ? repeats + 1 : 0;
        }
}

bool CGifStream::SkipPixels()
{
    if (!std::exchange(m_inFrame, false))
        return true;
    int size = 0;
    GifByteType* block = nullptr;
    bool good = DGifGetCode(m_gif, &size, &block) == GIF_OK;
    while (good && block)
        good = DGifGetCodeNext(m_gif, &block) == GIF_OK;
    return good;
}

bool CGifStream::NextFrame(GifFrame& frame)
{
    frame = {};
    if (!SkipPixels())
        return false;
    GifRecordType type = UNDEFINED_RECORD_TYPE;
    while (DGifGetRecordType(m_gif, &type) == GIF_OK && type != TERMINATE_RECORD_TYPE) {
        if (type == EXTENSION_RECORD_TYPE)
            ReadExtension(frame);
        else if (type == IMAGE_DESC_RECORD_TYPE) {
            if (DGifGetImageHeader(m_gif) != GIF_OK)
                return false;
            const GifImageDesc& image = m_gif->Image;
            frame.x = uint32_t(image.Left);
            frame.y = uint32_t(image.Top);
            frame.width = uint32_t(image.Width);
            frame.height = uint32_t(image.Height);
            frame.interlaced = image.Interlace;
            m_inFrame = true;
            return frame.width > 0 && frame.height > 0;
        }
    }
    return false;
}

std::array<uint32_t, 256> CGifStream::Colours() const
{
    std::array<uint32_t, 256> colours;
    colours.fill(0xFF000000);
    const ColorMapObject* map = m_gif->Image.ColorMap ? m_gif->Image.ColorMap : m_gif->SColorMap;
    for (int i = 0; map && i < std::min(map->ColorCount, 256); ++i) {
        const GifColorType& colour = map->Colors[i];
        colours[size_t(i)] = 0xFF000000 | uint32_t(colour.Red) << 16 | uint32_t(colour.Green) << 8 | colour.Blue;
    }
    return colours;
}

bool CGifStream::ReadLine(uint8_t* to, uint32_t width)
{
    m_inFrame = false; // begun pixels can't be skipped: the library keeps count itself
    return DGifGetLine(m_gif, to, int(width)) == GIF_OK;
}

} // namespace orv
