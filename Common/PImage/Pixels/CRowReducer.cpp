#include "Common/PImage/Pixels/CRowReducer.h"

#include <algorithm>

namespace orv {

namespace {

template<typename Sample>
void ToNumbers(const uint8_t* row, float* to, size_t count)
{
    const auto* from = reinterpret_cast<const Sample*>(row);
    for (size_t i = 0; i < count; ++i)
        to[i] = float(from[i]);
}

void TimesAlpha(float* row, int pixels)
{
    for (int x = 0; x < pixels; ++x)
        for (int channel = 0; channel < 3; ++channel)
            row[4 * x + channel] *= row[4 * x + 3];
}

// The average of each output column's share of a row.
template<int Channels>
void AverageColumns(const float* from, int width, float* to, int newWidth)
{
    const double scale = double(width) / newWidth;
    for (int x = 0; x < newWidth; ++x) {
        const double left = x * scale, right = std::min((x + 1) * scale, double(width));
        const int first = int(left), last = std::min(int(right), width - 1);
        float sum[Channels];
        const auto add = [&](int column, float weight) {
            for (int channel = 0; channel < Channels; ++channel)
                sum[channel] += from[column * Channels + channel] * weight;
        };
        std::fill_n(sum, Channels, 0.0F);
        if (first == last)
            add(first, float(right - left));
        else {
            add(first, float(first + 1 - left));
            for (int column = first + 1; column < last; ++column)
                add(column, 1);
            add(last, float(right - last));
        }
        for (int channel = 0; channel < Channels; ++channel)
            to[x * Channels + channel] = sum[channel] / float(right - left);
    }
}

template<typename Sample>
void FromNumbers(const float* from, uint8_t* row, size_t count)
{
    auto* to = reinterpret_cast<Sample*>(row);
    for (size_t i = 0; i < count; ++i) // the sum of many pixels isn't exact, and white must not become black
        to[i] = Sample(std::min(from[i] + 0.5F, float(Sample(~0))));
}

void DividedByAlpha(float* row, int pixels)
{
    for (int x = 0; x < pixels; ++x) {
        const float alpha = row[4 * x + 3];
        for (int channel = 0; channel < 3; ++channel)
            row[4 * x + channel] = alpha > 0 ? row[4 * x + channel] / alpha : 0;
    }
}

} // namespace

CRowReducer::CRowReducer(QSize from, QSize to, PixelFormat format)
    : m_from(from)
    , m_to(to)
    , m_channels(format == FormatBGR24                           ? 3
              : format == FormatBGRA32 || format == FormatRGBA64 ? 4
                                                                 : 1)
    , m_hasAlpha(m_channels == 4)
    , m_isDeep(format == FormatRGBA64 || format == FormatGray16)
    , m_row(size_t(from.width()) * size_t(m_channels))
    , m_sum(m_row.size())
    , m_result(size_t(to.width()) * size_t(m_channels) * (m_isDeep ? 2 : 1))
{
}

void CRowReducer::Accumulate(const float* row, float weight)
{
    for (size_t i = 0; i < m_sum.size(); ++i)
        m_sum[i] += row[i] * weight;
}

void CRowReducer::AddRow(const uint8_t* row, const std::function<void(const uint8_t*)>& finished)
{
    if (m_isDeep)
        ToNumbers<uint16_t>(row, m_row.data(), m_row.size());
    else
        ToNumbers<uint8_t>(row, m_row.data(), m_row.size());
    if (m_hasAlpha)
        TimesAlpha(m_row.data(), m_from.width());

    // In steps of 1 / (old height x new height) everything is a whole number: no rounding adds up.
    const int64_t step = m_to.height(), whole = m_from.height();
    const int64_t top = m_rowsTaken * step, bottom = top + step;
    const int64_t edge = (m_rowsDone + 1) * whole; // where the current result row ends
    ++m_rowsTaken;
    Accumulate(m_row.data(), float(std::min(bottom, edge) - top) / float(whole));
    if (bottom < edge)
        return;
    FinishRow(finished);
    if (bottom > edge)
        Accumulate(m_row.data(), float(bottom - edge) / float(whole));
}

void CRowReducer::FinishRow(const std::function<void(const uint8_t*)>& finished)
{
    std::vector<float> columns(size_t(m_to.width()) * size_t(m_channels));
    switch (m_channels) {
    case 1:
        AverageColumns<1>(m_sum.data(), m_from.width(), columns.data(), m_to.width());
        break;
    case 3:
        AverageColumns<3>(m_sum.data(), m_from.width(), columns.data(), m_to.width());
        break;
    default:
        AverageColumns<4>(m_sum.data(), m_from.width(), columns.data(), m_to.width());
        DividedByAlpha(columns.data(), m_to.width());
    }
    if (m_isDeep)
        FromNumbers<uint16_t>(columns.data(), m_result.data(), columns.size());
    else
        FromNumbers<uint8_t>(columns.data(), m_result.data(), columns.size());
    std::fill(m_sum.begin(), m_sum.end(), 0.0F);
    ++m_rowsDone;
    finished(m_result.data());
}

} // namespace orv
