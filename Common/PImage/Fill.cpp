#include "Common/PImage/Fill.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Private/SampleRows.h"

#include <cstring>

namespace orv {

namespace {

template<typename Pixel>
void FillRow(uint8_t* row, int width, const Pixel& pixel)
{
    for (int x = 0; x < width; ++x)
        std::memcpy(row + size_t(x) * sizeof(Pixel), &pixel, sizeof(Pixel));
}

int IndexAt(const uint8_t* row, int x, int bits)
{
    return row[x * bits / 8] >> (8 - bits - x * bits % 8) & ((1 << bits) - 1);
}

void SetIndex(uint8_t* row, int x, int bits, int index)
{
    const int shift = 8 - bits - x * bits % 8;
    uint8_t& byte = row[x * bits / 8];
    byte = uint8_t((byte & ~(((1 << bits) - 1) << shift)) | index << shift);
}

} // namespace

uint64_t IP_PackPixel64(ColorQuad colour, uint16_t alpha)
{
    return uint64_t(colour.red) * 257 | uint64_t(colour.green) * 257 << 16 | uint64_t(colour.blue) * 257 << 32
        | uint64_t(alpha) << 48;
}

bool IP_Fill(const CDIBPtr& buffer, ColorQuad colour, uint16_t alpha)
{
    if (buffer.IsEmpty() || buffer->GetBitCount() < 8)
        return false;
    const int width = buffer->GetWidth();
    uint8_t* first = buffer->GetScanLine(0);
    switch (buffer->GetPixelFormat()) {
    case FormatGray16:
        FillRow(first, width, uint16_t(colour.red * 257));
        break;
    case FormatRGB555:
        FillRow(first, width, uint16_t(colour.red >> 3 << 10 | colour.green >> 3 << 5 | colour.blue >> 3));
        break;
    case FormatBGR24:
        FillRow(first, width, std::array{colour.blue, colour.green, colour.red});
        break;
    case FormatBGRA32:
        FillRow(first, width, std::array{colour.blue, colour.green, colour.red, uint8_t(alpha >> 8)});
        break;
    case FormatRGBA64:
        FillRow(first, width, IP_PackPixel64(colour, alpha));
        break;
    default:
        std::memset(first, colour.red, size_t(width));
    }
    const size_t bytes = CDIB::GetPackedStride(width, buffer->GetBitCount());
    ForEachRow(*buffer, [&](int y) {
        if (y > 0)
            std::memcpy(buffer->GetScanLine(y), first, bytes);
    });
    return true;
}

CDIBPtr IP_FlattenOnColor(const CDIBPtr& source, ColorQuad background)
{
    if (source.IsEmpty() || source->GetPixelFormat() != FormatBGRA32)
        return {};
    const CDIBPtr result = CDIBFactory::GetInstance()->GetDIB(source->GetWidth(), source->GetHeight(), 24);
    const std::array behind{background.blue, background.green, background.red};
    if (result)
        ForEachRow(*result, [&](int y) {
            const uint8_t* from = source->GetScanLine(y);
            uint8_t* to = result->GetScanLine(y);
            for (int x = 0; x < result->GetWidth(); ++x, from += 4, to += 3)
                for (size_t channel = 0; channel < 3; ++channel)
                    to[channel] = uint8_t((from[channel] * from[3] + behind[channel] * (255 - from[3]) + 127) / 255);
        });
    return result;
}

CDIBPtr IP_MakeCheckerTile(int size, ColorQuad first, ColorQuad second)
{
    const CDIBPtr tile = CDIBFactory::GetInstance()->GetDIB(size, size, 24);
    if (tile.IsEmpty())
        return {};
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            tile->SetPixel24(x, y, (x < size / 2) == (y < size / 2) ? second : first);
    return IP_ConvertPixelFormat(tile, FormatBGRA32);
}

CDIBPtr IP_PadToSize(const CDIBPtr& source, QSize size)
{
    if (source.IsEmpty() || (source->GetWidth() >= size.width() && source->GetHeight() >= size.height()))
        return source;
    const CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(*source, size.width(), size.height());
    if (!IP_Fill(result, {}, 0))
        return {};
    (void)IP_CopyRect(source, source->GetRect(), result, {0, size.height() - source->GetHeight()});
    return result;
}

bool IP_CopyPixels(const CDIBPtr& source, const CDIBPtr& destination)
{
    return source && source->IsSameSize(destination) && source->GetPixelFormat() == destination->GetPixelFormat()
        && IP_CopyRows(source, destination, 0, source->GetHeight(), 0);
}

bool IP_CopyRect(const CDIBPtr& source, const QRect& part, const CDIBPtr& destination, QPoint at)
{
    if (source.IsEmpty() || destination.IsEmpty() || source->GetBitCount() != destination->GetBitCount())
        return false;
    const QPoint shift = at - part.topLeft();
    const QRect from = part & source->GetRect() & destination->GetRect().translated(-shift);
    const int bits = source->GetBitCount();
    for (int line = from.top(); line <= from.bottom(); ++line) {
        const uint8_t* row = source->GetScanLine(source->GetHeight() - 1 - line);
        uint8_t* to = destination->GetScanLine(destination->GetHeight() - 1 - line - shift.y());
        if (bits >= 8)
            std::memcpy(to + (from.left() + shift.x()) * bits / 8, row + from.left() * bits / 8,
                size_t(from.width()) * size_t(bits) / 8);
        else
            for (int x = from.left(); x <= from.right(); ++x)
                SetIndex(to, x + shift.x(), bits, IndexAt(row, x, bits));
    }
    return true;
}

bool IP_CopyRows(const CDIBPtr& source, const CDIBPtr& destination, int firstRow, int endRow, int sourceRow)
{
    if (source.IsEmpty() || destination.IsEmpty() || source->GetStride() != destination->GetStride() || firstRow < 0
        || firstRow > endRow || endRow > destination->GetHeight() || sourceRow < 0
        || sourceRow + (endRow - firstRow) > source->GetHeight())
        return false;
    return ParallelRows(endRow - firstRow, 64, [&](int first, int end) {
        if (first < end)
            std::memcpy(destination->GetScanLine(firstRow + first), source->GetScanLine(sourceRow + first),
                size_t(end - first) * source->GetStride());
    });
}

void IP_DrawAxisLine24(const CDIBPtr& picture, const QLine& line, bool pair)
{
    if (picture.IsEmpty() || picture->GetBitCount() != 24)
        return;
    const bool upright = line.x1() == line.x2();
    const int from = upright ? line.y1() : line.x1(), to = upright ? line.y2() : line.x2();
    const int length = std::abs(to - from), start = std::min(from, to);
    const QPoint beside = upright ? QPoint(1, 0) : QPoint(0, 1);
    for (int i = 0; i < length; ++i) {
        const QPoint at = upright ? QPoint(line.x1(), start + i) : QPoint(start + i, line.y1());
        const auto grey = uint8_t(pair ? 0 : 255 - 255 * std::abs(length / 2 - i) / length);
        picture->SetPixel24(at.x(), at.y(), {grey, grey, grey});
        if (pair)
            picture->SetPixel24(at.x() + beside.x(), at.y() + beside.y(), {254, 254, 254});
    }
}

} // namespace orv
