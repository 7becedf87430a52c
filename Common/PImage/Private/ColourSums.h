// CColourSums: the mean of any run of a line of colours, at no cost.
#pragma once

#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Private/Premultiplied.h"

namespace orv {

class CColourSums {
public:
    void Clear() { m_sums.resize(1); }
    void Add(const CDIB& picture, QPoint at) { m_sums.push_back(m_sums.back() + Weighed(picture, at)); }
    void AddGap() { m_sums.push_back(m_sums.back()); } // a place that counts for nothing
    [[nodiscard]] int Count() const { return int(m_sums.size()) - 1; }

    // Of the pixel at `own` and the run from `first` up to `end`, as far as there is one.
    [[nodiscard]] Rgb Mean(const CDIB& picture, QPoint own, int first, int end) const
    {
        const Sum sum = m_sums.data()[std::clamp(end, 0, Count())] - m_sums.data()[std::clamp(first, 0, Count())]
            + Weighed(picture, own);
        if (sum[3] < 0.5)
            return ColourAt(picture, own.x(), own.y());
        const double share = 1 / sum[3];
        return {int(sum[0] * share + 0.5), int(sum[1] * share + 0.5), int(sum[2] * share + 0.5)};
    }

private:
    struct Sum : std::array<double, 4> {
        Sum operator+(const Sum& o) const
        {
            return {(*this)[0] + o[0], (*this)[1] + o[1], (*this)[2] + o[2], (*this)[3] + o[3]};
        }
        Sum operator-(const Sum& o) const
        {
            return {(*this)[0] - o[0], (*this)[1] - o[1], (*this)[2] - o[2], (*this)[3] - o[3]};
        }
    };

    // Colours count as far as they are opaque, so that nothing hidden bleeds in.
    [[nodiscard]] static Sum Weighed(const CDIB& picture, QPoint at)
    {
        const Rgb colour = ColourAt(picture, at.x(), at.y());
        const double weight = AlphaAt(picture, at.x(), at.y());
        return {colour.red * weight, colour.green * weight, colour.blue * weight, weight};
    }

    std::vector<Sum> m_sums{Sum()};
};

} // namespace orv
