#include "Common/RImage/Private/CPageWriter.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PlugIns/Worker/Protocol.h"

#include <cstring>

namespace orv {

namespace {

constexpr int RowsAtOnce = 32;

bool IsGray(const orv_frame& frame)
{
    return frame.format == FormatGray16 || (frame.format >= FormatGray1 && frame.format <= FormatGray8);
}

PixelFormat ResultFormat(const orv_frame& frame, const CPageWriter::Wish& wish)
{
    if (frame.format == FormatRGBA64 && wish.keepDeep)
        return FormatRGBA64;
    if (frame.format == FormatGray16 && wish.keepDeep)
        return FormatGray16;
    if (IsGray(frame))
        return FormatGray8;
    const bool hasAlpha = frame.format == FormatBGRA32 || frame.format == FormatRGBA64;
    return hasAlpha && wish.keepAlpha ? FormatBGRA32 : FormatBGR24;
}

// A module that gives no colours means a ramp from black to white.
Palette PaletteOf(const orv_frame& frame)
{
    Palette palette{};
    const int levels = 1 << std::min<uint32_t>(BitsOfFormat(frame.format), 8);
    for (int i = 0; i < levels; ++i) {
        const auto gray = uint8_t(i * 255 / (levels - 1));
        palette[size_t(i)] = {gray, gray, gray, 0};
    }
    for (uint32_t i = 0; i < frame.colours; ++i) {
        const uint32_t color = frame.palette[i];
        palette[i] = {uint8_t(color), uint8_t(color >> 8), uint8_t(color >> 16), 0};
    }
    return palette;
}

} // namespace

CPageWriter::CPageWriter(const orv_frame& frame, const Wish& wish)
    : m_frame(frame)
    , m_orientation(wish.orientation)
    , m_size(SwapsSides(wish.orientation) ? wish.size.transposed() : wish.size)
    , m_format(ResultFormat(frame, wish))
    , m_palette(PaletteOf(frame))
{
    const QSize stored(int(frame.width), int(frame.height));
    const int bits = m_format == FormatGray16 ? 16
        : m_format == FormatGray8             ? 8
        : m_format == FormatBGR24             ? 24
        : m_format == FormatBGRA32            ? 32
                                              : 64;
    m_dib = CDIBFactory::GetInstance()->GetDIB(
        wish.size.width(), wish.size.height(), bits, 0, nullptr, nullptr, m_format == FormatGray16);
    if (m_dib.IsEmpty())
        return;
    if (stored != m_size)
        m_reducer.emplace(stored, m_size, m_format);
    m_indexes.resize(size_t(stored.width()) + 8);
    m_converted.resize(size_t(stored.width()) * 8);
    if (SwapsSides(m_orientation))
        m_waiting.resize(size_t(m_size.width()) * size_t(m_dib->GetBytesPerPixel()) * RowsAtOnce);
}

// One row in the format of the result.
const uint8_t* CPageWriter::Convert(const uint8_t* row)
{
    if (m_frame.format == uint32_t(m_format) && m_format != FormatGray8)
        return row;
    const int width = int(m_frame.width);
    const auto* words = reinterpret_cast<const uint16_t*>(row);
    uint8_t* to = m_converted.data();
    switch (m_frame.format) {
    case FormatRGB555:
        Rgb555ToBgr(row, to, width);
        break;
    case FormatGray16:
        Gray16ToGray(words, to, width);
        break;
    case FormatBGRA32:
        BgraOverWhite(row, to, width);
        break;
    case FormatRGBA64:
        if (m_format == FormatBGRA32)
            Rgba16ToBgra(words, to, width);
        else {
            m_deep.resize(size_t(width) * 4);
            Rgba16ToBgra(words, m_deep.data(), width);
            BgraOverWhite(m_deep.data(), to, width);
        }
        break;
    default: {
        const uint32_t bits = BitsOfFormat(m_frame.format);
        const uint8_t* indexes = row;
        if (bits < 8) {
            UnpackIndexes(row, m_indexes.data(), width, int(bits));
            indexes = m_indexes.data();
        }
        if (m_format != FormatGray8)
            IndexesToBgr(indexes, to, width, m_palette);
        else if (m_frame.colours == 0 && bits == 8)
            return indexes; // a plain ramp
        else
            IndexesToGray(indexes, to, width, m_palette);
    }
    }
    return to;
}

void CPageWriter::Write(const uint8_t* rows, int64_t stride, uint32_t count)
{
    for (uint32_t i = 0; i < count; ++i, rows += stride) {
        const uint8_t* row = Convert(rows);
        if (m_reducer)
            m_reducer->AddRow(row, [this](const uint8_t* reduced) { Put(reduced); });
        else
            Put(row);
    }
    Flush();
}

void CPageWriter::Put(const uint8_t* row)
{
    const size_t pixel = size_t(m_dib->GetBytesPerPixel());
    const size_t bytes = pixel * size_t(m_size.width());
    const int y = m_rowsWritten + m_waitingRows;
    if (y >= m_size.height())
        return;
    if (SwapsSides(m_orientation)) {
        std::memcpy(m_waiting.data() + bytes * size_t(m_waitingRows), row, bytes);
        if (++m_waitingRows == RowsAtOnce)
            Flush();
        return;
    }

    const bool fromBottom = m_orientation == 3 || m_orientation == 4;
    uint8_t* to = m_dib->GetScanLine(fromBottom ? y : m_size.height() - 1 - y);
    if (m_orientation == 2 || m_orientation == 3)
        for (int x = m_size.width() - 1; x >= 0; --x, row += pixel)
            std::memcpy(to + size_t(x) * pixel, row, pixel);
    else
        std::memcpy(to, row, bytes);
    ++m_rowsWritten;
}

template<size_t PixelSize>
void CPageWriter::PutColumns(const uint8_t* rows, size_t stride, int count)
{
    // Row y of the file is a column here: from the left for 5 and 8, from the right for 6 and 7.
    const bool fromRight = m_orientation == 6 || m_orientation == 7;
    const bool fromBottom = m_orientation == 7 || m_orientation == 8;
    const int columns = m_size.height(), width = m_size.width();
    const ptrdiff_t step = fromRight ? -ptrdiff_t(PixelSize) : ptrdiff_t(PixelSize);
    const int column = fromRight ? columns - 1 - m_rowsWritten : m_rowsWritten;
    for (int x = 0; x < width; ++x) {
        const int y = fromBottom ? width - 1 - x : x;
        uint8_t* to = m_dib->GetScanLine(width - 1 - y) + size_t(column) * PixelSize;
        const uint8_t* from = rows + size_t(x) * PixelSize;
        for (int i = 0; i < count; ++i, from += stride, to += step)
            std::memcpy(to, from, PixelSize);
    }
}

void CPageWriter::Flush()
{
    if (m_waitingRows == 0)
        return;
    const size_t stride = size_t(m_dib->GetBytesPerPixel()) * size_t(m_size.width());
    switch (m_dib->GetBytesPerPixel()) {
    case 1:
        PutColumns<1>(m_waiting.data(), stride, m_waitingRows);
        break;
    case 2:
        PutColumns<2>(m_waiting.data(), stride, m_waitingRows);
        break;
    case 3:
        PutColumns<3>(m_waiting.data(), stride, m_waitingRows);
        break;
    case 4:
        PutColumns<4>(m_waiting.data(), stride, m_waitingRows);
        break;
    default:
        PutColumns<8>(m_waiting.data(), stride, m_waitingRows);
    }
    m_rowsWritten += std::exchange(m_waitingRows, 0);
}

void CPageWriter::FillRest()
{
    const std::vector<uint8_t> gray(size_t(m_size.width()) * size_t(m_dib->GetBytesPerPixel()), 0x80);
    while (m_rowsWritten + m_waitingRows < m_size.height())
        Put(gray.data());
    Flush();
}

QRect CPageWriter::RectOfRows(int first, int end) const
{
    const int width = m_size.width(), height = m_size.height(), count = end - first;
    switch (m_orientation) {
    case 3:
    case 4:
        return {0, height - end, width, count};
    case 5:
    case 8:
        return {first, 0, count, width};
    case 6:
    case 7:
        return {height - end, 0, count, width};
    default:
        return {0, first, width, count};
    }
}

} // namespace orv
