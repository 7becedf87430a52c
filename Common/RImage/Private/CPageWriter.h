// CPageWriter: puts the rows that a decoder delivers into a pixel buffer: converted, reduced and turned upright.
#pragma once

#include "Common/Codecs/orv_plugin.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Pixels/CRowReducer.h"
#include "Common/PImage/Pixels/RowFormats.h"

#include <QRect>

#include <optional>

namespace orv {

// EXIF 5 to 8: the picture lies on its side in the file.
constexpr bool SwapsSides(uint32_t orientation)
{
    return orientation >= 5 && orientation <= 8;
}

class CPageWriter {
public:
    struct Wish {
        QSize size; // upright; never larger than the frame
        uint32_t orientation = 1;
        bool keepAlpha = false;
        bool keepDeep = false;
    };

    CPageWriter(const orv_frame& frame, const Wish& wish);

    // Empty when there was no memory for it.
    [[nodiscard]] const CDIBPtr& GetDIB() const { return m_dib; }

    void Write(const uint8_t* rows, int64_t stride, uint32_t count);
    void FillRest(); // with grey: rows that a damaged file doesn't have

    [[nodiscard]] QRect GetWrittenRect() const { return RectOfRows(0, m_rowsWritten); }
    [[nodiscard]] QRect RectOfRows(int first, int end) const; // as the file stores them -> upright

private:
    const uint8_t* Convert(const uint8_t* row);
    void Put(const uint8_t* row);
    void Flush();
    template<size_t PixelSize>
    void PutColumns(const uint8_t* rows, size_t stride, int count);

    orv_frame m_frame;
    uint32_t m_orientation;
    QSize m_size;         // of the result as the file stores it
    PixelFormat m_format; // of the result
    Palette m_palette{};
    CDIBPtr m_dib;
    std::optional<CRowReducer> m_reducer;
    std::vector<uint8_t> m_indexes, m_converted, m_deep;

    // Rows on their way into columns wait until a few have come: column by column they would touch all memory.
    std::vector<uint8_t> m_waiting;
    int m_waitingRows = 0;
    int m_rowsWritten = 0;
};

} // namespace orv
