// CColourSums: the mean of any run of a line of colours, at no cost.
#pragma once

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

class CColourSums {
public:
    void Clear() { m_sums.resize(1); }
    void Add(Rgb colour)
    {
        m_sums.push_back(m_sums.back() + Sum{double(colour.red), double(colour.green), double(colour.blue), 1});
    }
    void AddGap() { m_sums.push_back(m_sums.back()); } // a place that counts for nothing
    [[nodiscard]] int Count() const { return int(m_sums.size()) - 1; }

    // Of `own` and the run from `first` up to `end`, as far as there is one.
    [[nodiscard]] Rgb Mean(Rgb own, int first, int end) const
    {
        const Sum sum = m_sums.data()[std::clamp(end, 0, Count())] - m_sums.data()[std::clamp(first, 0, Count())];
        const double share = 1 / (sum[3] + 1);
        return {int((sum[0] + own.red) * share + 0.5), int((sum[1] + own.green) * share + 0.5),
            int((sum[2] + own.blue) * share + 0.5)};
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

    std::vector<Sum> m_sums{Sum()};
};

} // namespace orv
