#include "Common/PImage/Geometry.h"

#include "Common/PImage/CDIBFactory.h"

#include <cstring>

namespace orv {

namespace {

// Where the pixel of a result lies in the source: origin + x * perColumn + y * perRow, in storage order.
struct Walk {
    int x = 0, y = 0;             // of the result's first pixel
    int columnX = 1, columnY = 0; // one pixel to the right in the result
    int rowX = 0, rowY = 1;       // one storage row up
};

template<size_t Size>
void CopyPixels(const CDIB& from, CDIB& to, const Walk& walk, int firstRow, int endRow)
{
    const auto stride = ptrdiff_t(from.GetStride());
    const ptrdiff_t column = walk.columnX * ptrdiff_t(Size) + walk.columnY * stride;
    const ptrdiff_t row = walk.rowX * ptrdiff_t(Size) + walk.rowY * stride;
    const uint8_t* origin = from.GetBits() + walk.x * ptrdiff_t(Size) + walk.y * stride;
    // In narrow strips: when columns become rows, the source's cache lines are still there for the next row.
    constexpr int Strip = 64;
    for (int left = 0; left < to.GetWidth(); left += Strip) {
        const int right = std::min(left + Strip, to.GetWidth());
        for (int y = firstRow; y < endRow; ++y) {
            uint8_t* target = to.GetScanLine(y) + size_t(left) * Size;
            const uint8_t* source = origin + y * row + left * column;
            for (int x = left; x < right; ++x, target += Size, source += column)
                std::memcpy(target, source, Size);
        }
    }
}

int IndexAt(const uint8_t* row, int x, int bits)
{
    return bits == 1 ? row[x / 8] >> (7 - x % 8) & 1 : x % 2 ? row[x / 2] & 15 : row[x / 2] >> 4;
}

void CopyIndexes(const CDIB& from, CDIB& to, const Walk& walk, int firstRow, int endRow)
{
    const int bits = to.GetBitCount(), perByte = 8 / bits;
    for (int y = firstRow; y < endRow; ++y) {
        uint8_t* target = to.GetScanLine(y);
        std::memset(target, 0, to.GetStride());
        for (int x = 0; x < to.GetWidth(); ++x) {
            const int fromX = walk.x + x * walk.columnX + y * walk.rowX,
                      fromY = walk.y + x * walk.columnY + y * walk.rowY;
            const int index = IndexAt(from.GetScanLine(fromY), fromX, bits);
            target[x / perByte] |= uint8_t(index << bits * (perByte - 1 - x % perByte));
        }
    }
}

CDIBPtr Rearranged(const CDIBPtr& source, QSize size, const Walk& walk, const Progress& progress)
{
    const CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(*source, size.width(), size.height());
    if (result.IsEmpty())
        return {};
    const auto rows = [&](int first, int end) {
        switch (source->GetBytesPerPixel()) {
        case 0:
            return CopyIndexes(*source, *result, walk, first, end);
        case 1:
            return CopyPixels<1>(*source, *result, walk, first, end);
        case 2:
            return CopyPixels<2>(*source, *result, walk, first, end);
        case 3:
            return CopyPixels<3>(*source, *result, walk, first, end);
        case 4:
            return CopyPixels<4>(*source, *result, walk, first, end);
        default:
            return CopyPixels<8>(*source, *result, walk, first, end);
        }
    };
    if (walk.columnX == 0) // the finer side of a fax page stays the finer one
        result->SetResolution(source->GetHeader().yPelsPerMeter, source->GetHeader().xPelsPerMeter);
    return ParallelRows(size.height(), 64, rows, progress) ? result : CDIBPtr();
}

} // namespace

CDIBPtr IP_Rotate90(const CDIBPtr& source, int degrees, const Progress& progress)
{
    if (source.IsEmpty() || degrees % 90 != 0)
        return {};
    const int right = source->GetWidth() - 1, top = source->GetHeight() - 1;
    const QSize size = source->GetSize();
    switch (((degrees % 360) + 360) % 360) {
    case 90:
        return Rearranged(source, size.transposed(), {right, 0, 0, 1, -1, 0}, progress);
    case 180:
        return Rearranged(source, size, {right, top, -1, 0, 0, -1}, progress);
    case 270:
        return Rearranged(source, size.transposed(), {0, top, 0, -1, 1, 0}, progress);
    default:
        return Rearranged(source, size, {}, progress);
    }
}

CDIBPtr IP_Flip(const CDIBPtr& source, bool mirror, bool flip, const Progress& progress)
{
    if (source.IsEmpty())
        return {};
    Walk walk;
    if (mirror)
        walk.x = source->GetWidth() - 1, walk.columnX = -1;
    if (flip)
        walk.y = source->GetHeight() - 1, walk.rowY = -1;
    return Rearranged(source, source->GetSize(), walk, progress);
}

} // namespace orv
