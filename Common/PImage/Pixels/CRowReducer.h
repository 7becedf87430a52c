// CRowReducer: makes a picture smaller while its rows arrive, so that the large one never needs memory.
//
// Each pixel of the result is the average of the area that it covers. Transparent pixels count by their alpha.
#pragma once

#include "Common/PImage/PixelFormat.h"

#include <QSize>

#include <cstdint>
#include <functional>
#include <vector>

namespace orv {

class CRowReducer {
public:
    // Formats: FormatGray8, FormatBGR24, FormatBGRA32, FormatGray16, FormatRGBA64. `to` isn't larger on any side.
    CRowReducer(QSize from, QSize to, PixelFormat format);

    // Takes the next row; calls `finished` with the row of the result that it completes, if any.
    void AddRow(const uint8_t* row, const std::function<void(const uint8_t* row)>& finished);

private:
    void Accumulate(const float* row, float weight);
    void FinishRow(const std::function<void(const uint8_t* row)>& finished);

    QSize m_from, m_to;
    int m_channels;
    bool m_hasAlpha, m_isDeep;
    int m_rowsTaken = 0, m_rowsDone = 0;
    std::vector<float> m_row; // the current one as numbers, colours times alpha
    std::vector<float> m_sum; // of the rows for the next result row
    std::vector<uint8_t> m_result;
};

} // namespace orv
