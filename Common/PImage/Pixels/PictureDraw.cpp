#include "Common/PImage/Pixels/PictureDraw.h"

#include "Common/Threads/Parallel.h"

#include <QImage>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace orv {

namespace {

// The columns of a picture that fall into the pixels first to end of a row that is `shown` pixels wide.
struct Columns {
    int pixels;       // of the buffer
    int shown;        // of the whole picture on the screen
    int first, count; // the part that is drawn

    [[nodiscard]] double Scale() const { return double(pixels) / shown; }
    [[nodiscard]] int FirstSource() const { return int(first * Scale()); }
    [[nodiscard]] int EndSource() const { return std::min(int(std::ceil((first + count) * Scale())), pixels); }
};

void PutPixel(uint8_t* to, const float* colour, int channels)
{
    for (int channel = 0; channel < 3; ++channel)
        to[channel] = uint8_t(colour[channels == 1 ? 0 : channel] + 0.5F);
    to[3] = 255;
}

// Averages of whole columns; `sum` begins with the first source column.
template<int Channels>
void AverageColumns(const float* sum, const Columns& columns, float weight, uint8_t* to)
{
    const double scale = columns.Scale();
    const int start = columns.FirstSource();
    for (int x = 0; x < columns.count; ++x, to += 4) {
        const double left = (columns.first + x) * scale;
        const double right = std::min(left + scale, double(columns.pixels));
        const int first = int(left), last = std::min(int(right), columns.pixels - 1);
        float colour[Channels]{};
        for (int column = first; column <= last; ++column) {
            const auto part = float(std::min(right, column + 1.0) - std::max(left, double(column)));
            for (int channel = 0; channel < Channels; ++channel)
                colour[channel] += sum[(column - start) * Channels + channel] * part;
        }
        const float all = 1 / (float(right - left) * weight);
        for (float& value : colour)
            value = std::min(value * all, 255.0F);
        PutPixel(to, colour, Channels);
    }
}

void AddRow(const uint8_t* row, float weight, float* sum, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        sum[i] += float(row[i]) * weight;
}

class CDraw {
public:
    CDraw(const CDIB& dib, const QRect& place, const QRect& area, Enlarging enlarging)
        : m_dib(dib)
        , m_place(place)
        , m_channels(dib.GetBytesPerPixel())
        , m_enlarging(enlarging)
        , m_columns{dib.GetWidth(), place.width(), area.left() - place.left(), area.width()}
    {
    }

    // `y` counts from the top of the whole picture on the screen.
    void Row(int y, uint8_t* to, std::vector<float>& sum) const
    {
        if (m_place.size() == m_dib.GetSize())
            return Copy(y, to);
        if (m_enlarging == Enlarging::Quick)
            return Repeat(y, to);
        if (m_place.width() <= m_dib.GetWidth())
            return Reduce(y, to, sum);
        m_enlarging == Enlarging::Smooth ? Blend(y, to) : Repeat(y, to);
    }

private:
    [[nodiscard]] const uint8_t* Source(int y) const
    {
        return m_dib.GetScanLine(m_dib.GetHeight() - 1 - std::clamp(y, 0, m_dib.GetHeight() - 1));
    }

    void Copy(int y, uint8_t* to) const
    {
        const uint8_t* from = Source(y) + size_t(m_columns.first) * size_t(m_channels);
        for (int x = 0; x < m_columns.count; ++x, from += m_channels, to += 4) {
            to[0] = from[0];
            to[1] = from[m_channels == 1 ? 0 : 1];
            to[2] = from[m_channels == 1 ? 0 : 2];
            to[3] = 255;
        }
    }

    void Reduce(int y, uint8_t* to, std::vector<float>& sum) const
    {
        const int start = m_columns.FirstSource();
        sum.assign(size_t(m_columns.EndSource() - start + 1) * size_t(m_channels), 0.0F);
        const size_t count = size_t(m_columns.EndSource() - start) * size_t(m_channels);
        const double scale = double(m_dib.GetHeight()) / m_place.height();
        const double top = y * scale, bottom = std::min(top + scale, double(m_dib.GetHeight()));
        for (int row = int(top); row < bottom; ++row) {
            const auto weight = float(std::min(bottom, row + 1.0) - std::max(top, double(row)));
            AddRow(Source(row) + size_t(start) * size_t(m_channels), weight, sum.data(), count);
        }
        if (m_channels == 1)
            AverageColumns<1>(sum.data(), m_columns, float(bottom - top), to);
        else
            AverageColumns<3>(sum.data(), m_columns, float(bottom - top), to);
    }

    void Repeat(int y, uint8_t* to) const
    {
        const uint8_t* row = Source(int(int64_t(y) * m_dib.GetHeight() / m_place.height()));
        // Columns in steps of 1/2^32; rounded up, so that a whole one is never missed.
        const uint64_t step
            = ((uint64_t(m_columns.pixels) << 32) + uint64_t(m_columns.shown) - 1) / uint64_t(m_columns.shown);
        uint64_t column = uint64_t(m_columns.first) * step;
        for (int x = 0; x < m_columns.count; ++x, to += 4, column += step) {
            const uint8_t* from = row + size_t(column >> 32) * size_t(m_channels);
            to[0] = from[0];
            to[1] = from[m_channels == 1 ? 0 : 1];
            to[2] = from[m_channels == 1 ? 0 : 2];
            to[3] = 255;
        }
    }

    void Blend(int y, uint8_t* to) const
    {
        const double line = (y + 0.5) * m_dib.GetHeight() / m_place.height() - 0.5;
        const int row = int(std::floor(line));
        const auto down = float(line - row);
        const uint8_t *upper = Source(row), *lower = Source(row + 1);
        for (int x = 0; x < m_columns.count; ++x, to += 4) {
            const double at = (m_columns.first + x + 0.5) * m_columns.Scale() - 0.5;
            const int column = int(std::floor(at));
            const auto across = float(at - column);
            const int left = std::clamp(column, 0, m_columns.pixels - 1) * m_channels;
            const int right = std::clamp(column + 1, 0, m_columns.pixels - 1) * m_channels;
            float colour[3]{};
            for (int channel = 0; channel < m_channels; ++channel) {
                const float above = upper[left + channel] + (upper[right + channel] - upper[left + channel]) * across;
                const float below = lower[left + channel] + (lower[right + channel] - lower[left + channel]) * across;
                colour[channel] = above + (below - above) * down;
            }
            PutPixel(to, colour, m_channels);
        }
    }

    const CDIB& m_dib;
    QRect m_place;
    int m_channels;
    Enlarging m_enlarging;
    Columns m_columns;
};

} // namespace

void DrawPicture(const CDIB& dib, const QRect& place, QImage& target, const QRect& area, Enlarging enlarging)
{
    const QRect part = area & place & target.rect();
    if (part.isEmpty() || (dib.GetPixelFormat() != FormatBGR24 && dib.GetPixelFormat() != FormatGray8))
        return;
    const CDraw draw(dib, place, part, enlarging);
    uint8_t* const pixels = target.bits(); // not scanLine: it would ask for a copy on each thread
    const auto stride = size_t(target.bytesPerLine());
    (void)ParallelRows(part.height(), 16, [&](int first, int end) {
        std::vector<float> sum;
        for (int y = first; y < end; ++y) {
            const int line = part.top() + y;
            draw.Row(line - place.top(), pixels + size_t(line) * stride + size_t(part.left()) * 4, sum);
        }
    });
}

} // namespace orv
