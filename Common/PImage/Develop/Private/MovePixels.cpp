#include "Common/PImage/Develop/Private/MovePixels.h"

#include "Common/PImage/CDIBFactory.h"

namespace orv {

namespace {

// The way of the pixels is worked out at the corners of such squares and is straight between them. They are counted
// from the corner of the whole picture, so that a part of it comes out the same.
constexpr int s_cell = 8;

using Quad = float __attribute__((ext_vector_type(4)));
using Words = uint16_t __attribute__((ext_vector_type(4)));
using Place = float __attribute__((ext_vector_type(2)));

Quad Load(const Words& pixel)
{
    return __builtin_convertvector(pixel, Quad);
}
float Load(uint8_t pixel)
{
    return pixel;
}
void Store(Quad value, Words& pixel)
{
    value = __builtin_elementwise_min(__builtin_elementwise_max(value + 0.5F, Quad(0)), Quad(65535));
    pixel = __builtin_convertvector(__builtin_convertvector(value, int __attribute__((ext_vector_type(4)))), Words);
}
void Store(float value, uint8_t& pixel)
{
    pixel = uint8_t(std::clamp(value + 0.5F, 0.0F, 255.0F));
}

Quad CubicWeights(float t) // Catmull-Rom
{
    return ((Quad{-0.5F, 1.5F, -1.5F, 0.5F} * t + Quad{1, -2.5F, 2, -0.5F}) * t + Quad{-0.5F, 0, 0.5F, 0}) * t
        + Quad{0, 1, 0, 0};
}

// Counts rows from the top. Outside the picture its edges go on.
template<typename Pixel>
class CReader {
public:
    explicit CReader(const CDIB& picture)
        : m_top(picture.GetScanLine(picture.GetHeight() - 1))
        , m_stride(ptrdiff_t(picture.GetStride()))
        , m_size{float(picture.GetWidth()), float(picture.GetHeight())}
        , m_right(picture.GetWidth() - 1)
        , m_bottom(picture.GetHeight() - 1)
    {
    }

    [[nodiscard, gnu::always_inline]] auto At(Place at, Interpolation quality) const
    {
        at = __builtin_elementwise_min(__builtin_elementwise_max(at, Place(0.5F)), m_size - 0.5F);
        if (quality == Interpolation::Nearest)
            return Load(Row(int(at.y))[int(at.x)]);
        at -= 0.5F;
        const int x = int(at.x), y = int(at.y), next = std::min(x + 1, m_right);
        const float right = at.x - float(x), down = at.y - float(y);
        if (quality == Interpolation::Bilinear) {
            const auto across = [&](const Pixel* row) { return Load(row[x]) * (1 - right) + Load(row[next]) * right; };
            return across(Row(y)) * (1 - down) + across(Row(y + 1)) * down;
        }
        const Quad h = CubicWeights(right), v = CubicWeights(down);
        const int before = std::max(x - 1, 0), last = std::min(x + 2, m_right);
        const auto across = [&](const Pixel* row) {
            return Load(row[before]) * h.x + Load(row[x]) * h.y + Load(row[next]) * h.z + Load(row[last]) * h.w;
        };
        return across(Row(y - 1)) * v.x + across(Row(y)) * v.y + across(Row(y + 1)) * v.z + across(Row(y + 2)) * v.w;
    }

private:
    [[nodiscard]] const Pixel* Row(int y) const
    {
        return reinterpret_cast<const Pixel*>(m_top - std::clamp(y, 0, m_bottom) * m_stride);
    }

    const uint8_t* m_top;
    ptrdiff_t m_stride;
    Place m_size;
    int m_right, m_bottom;
};

using Corner = std::array<Place, 3>; // red, green, blue

template<typename Pixel>
void MoveBand(const CDIB& picture, const CDevelopGeometryMapper& mapper, const PixelMove& move, int top, CDIB& result)
{
    constexpr bool isColour = sizeof(Pixel) > 1;
    const QSizeF output = mapper.GetOutputSize(), source = mapper.GetSourceSize();
    const auto cornerAt = [&](int x, int y) {
        const ChannelPlaces from = mapper.MapChannelsToSource(
            {(x + 0.5) * output.width() / move.whole.width(), (y + 0.5) * output.height() / move.whole.height()});
        const auto place = [&](QPointF at) {
            return Place{float(at.x() * picture.GetWidth() / source.width()),
                float(at.y() * picture.GetHeight() / source.height())};
        };
        return Corner{place(from.red), place(from.green), place(from.blue)};
    };
    const CReader<Pixel> reader(picture);
    const bool partsColours = mapper.PartsColours();
    const Interpolation quality = move.quality;

    const int firstLeft = move.area.left() / s_cell * s_cell;
    Corner topRight = cornerAt(firstLeft, top), bottomRight = cornerAt(firstLeft, top + s_cell);
    for (int left = firstLeft; left <= move.area.right(); left += s_cell) {
        const Corner topLeft = std::exchange(topRight, cornerAt(left + s_cell, top));
        const Corner bottomLeft = std::exchange(bottomRight, cornerAt(left + s_cell, top + s_cell));
        const QRect cell = QRect(left, top, s_cell, s_cell) & move.area;
        for (int y = cell.top(); y <= cell.bottom(); ++y) {
            Corner start, step;
            const float down = float(y - top) / s_cell;
            for (size_t c = 0; c < 3; ++c) {
                start[c] = topLeft[c] + (bottomLeft[c] - topLeft[c]) * down;
                step[c] = (topRight[c] + (bottomRight[c] - topRight[c]) * down - start[c]) / float(s_cell);
            }
            Pixel* to = reinterpret_cast<Pixel*>(result.GetScanLine(move.area.bottom() - y))
                + (cell.left() - move.area.left());
            for (int x = cell.left() - left; x <= cell.right() - left; ++x) {
                const Place at = start[1] + step[1] * float(x);
                auto value = reader.At(at, quality);
                if constexpr (isColour) {
                    if (partsColours) {
                        value.x = reader.At(start[0] + step[0] * float(x), quality).x;
                        value.z = reader.At(start[2] + step[2] * float(x), quality).z;
                    }
                }
                Store(value, *to++);
            }
        }
    }
}

} // namespace

CDIBPtr NewPicture(QSize size, int bitCount)
{
    CDIBFactory* factory = CDIBFactory::GetInstance();
    CDIBPtr picture = factory->GetDIB(size.width(), size.height(), bitCount, 0, nullptr, nullptr, bitCount == 16);
    if (!picture)
        throw std::bad_alloc();
    return picture;
}

QSize ReducedSize(QSize size, int longestSide)
{
    if (std::max(size.width(), size.height()) <= longestSide)
        return size;
    return size.scaled(longestSide, longestSide, Qt::KeepAspectRatio).expandedTo({1, 1});
}

CDIBPtr Reduced(const CDIBPtr& picture, QSize size)
{
    if (size == picture->GetSize())
        return picture;
    const CDIBPtr result = NewPicture(size);
    const int width = picture->GetWidth(), height = picture->GetHeight();
    const double across = double(width) / size.width(), down = double(height) / size.height();
    const auto covered = [](int pixel, int cell, double length) {
        return float((std::min(pixel + 1.0, (cell + 1) * length) - std::max<double>(pixel, cell * length)) / length);
    };
    (void)ParallelRows(size.height(), 8, [&](int first, int end) {
        std::vector<Quad> sums(static_cast<size_t>(width));
        for (int y = first; y < end; ++y) {
            std::ranges::fill(sums, Quad(0));
            for (int row = int(y * down); row < (y + 1) * down && row < height; ++row) {
                const auto* from = reinterpret_cast<const Words*>(picture->GetScanLine(row));
                const float weight = covered(row, y, down);
                for (int x = 0; x < width; ++x)
                    sums[size_t(x)] += Load(from[x]) * weight;
            }
            auto* to = reinterpret_cast<Words*>(result->GetScanLine(y));
            for (int x = 0; x < size.width(); ++x) {
                Quad mean = 0;
                for (int column = int(x * across); column < (x + 1) * across && column < width; ++column)
                    mean += sums[size_t(column)] * covered(column, x, across);
                Store(mean, to[x]);
            }
        }
    });
    return result;
}

CDIBPtr WithColoursSpread(const CDIBPtr& picture)
{
    const int right = picture->GetWidth() - 1, bottom = picture->GetHeight() - 1;
    if (right == 0 && bottom == 0)
        return picture;
    const auto rowOf = [](const CDIBPtr& of, int y) { return reinterpret_cast<Words*>(of->GetScanLine(y)); };
    const CDIBPtr half = NewPicture({right / 2 + 1, bottom / 2 + 1}), result = NewPicture(picture->GetSize());
    (void)ParallelRows(half->GetHeight(), 16, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            const Words *upper = rowOf(picture, 2 * y), *lower = rowOf(picture, std::min(2 * y + 1, bottom));
            for (int x = 0; x <= right / 2; ++x) {
                Quad colours = 0;
                float seen = 0;
                for (const Words* row : {upper, lower})
                    for (const int column : {2 * x, std::min(2 * x + 1, right)}) {
                        colours += Load(row[column]) * float(row[column].w);
                        seen += float(row[column].w);
                    }
                colours /= std::max(seen, 1.0F);
                colours.w = seen > 0 ? 65535 : 0;
                Store(colours, rowOf(half, y)[x]);
            }
        }
    });
    const CDIBPtr around = WithColoursSpread(half);
    (void)ParallelRows(picture->GetHeight(), 16, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            const Words *from = rowOf(picture, y), *near = rowOf(around, y / 2);
            for (int x = 0; x <= right; ++x)
                rowOf(result, y)[x] = from[x].w ? from[x] : Words{near[x / 2].x, near[x / 2].y, near[x / 2].z, 0};
        }
    });
    return result;
}

CDIBPtr MovePixels(
    const CDIBPtr& picture, const CDevelopGeometryMapper& mapper, const PixelMove& wanted, const Progress& progress)
{
    if (mapper.IsIdentity() && wanted.whole == picture->GetSize() && wanted.area == picture->GetRect())
        return picture;
    PixelMove move = wanted;
    if (mapper.KeepsPixelsWhole() && picture->GetSize() == mapper.GetSourceSize()
        && move.whole == mapper.GetOutputSize())
        move.quality = Interpolation::Nearest;
    const CDIBPtr result = NewPicture(move.area.size(), picture->GetBitCount());
    const int firstBand = move.area.top() / s_cell;
    const auto bands = [&](int first, int end) {
        for (int band = firstBand + first; band < firstBand + end; ++band)
            (picture->GetBitCount() == 8 ? MoveBand<uint8_t> : MoveBand<Words>)(*picture, mapper, move, band * s_cell,
                *result);
    };
    return ParallelRows(move.area.bottom() / s_cell - firstBand + 1, 2, bands, progress) ? result : CDIBPtr();
}

} // namespace orv
