#include "Common/PImage/Filters/Edges/CConvolve.h"

#include "Common/PImage/Filters/Edges/ConvolutionKernel.h"
#include "Common/PImage/Private/FilterTools.h"

#include <numeric>

namespace orv {

CConvolve::CConvolve()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CConvolve::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CConvolveParams&>(params);
    const std::vector<int>& weights = wanted.m_matrix;
    const int side = int(std::sqrt(weights.size())), spacing = std::max(wanted.m_spacing, 1),
              reach = side / 2 * spacing;
    const int width = source->GetWidth(), height = source->GetHeight();
    if (source->GetPixelFormat() != FormatBGR24 || weights.size() % 2 == 0)
        return {};
    const int total = std::accumulate(weights.begin(), weights.end(), 0);
    const int used = std::accumulate(weights.begin(), weights.begin() + side * side, 0);
    const bool hasFactor = wanted.m_divisionFactor != 0 && wanted.m_divisionFactor != 1;
    const double divisor = hasFactor ? wanted.m_divisionFactor : total != 0 ? total : 1;
    const auto finish
        = [divisor, bias = wanted.m_bias](int sum) { return uint8_t(std::clamp(int(sum / divisor) + bias, 0, 255)); };

    const CDIBPtr picture = SoftenedFor(spacing, source, PartOf(params, 0, 0.5));
    if (!picture)
        return {};
    return MakeRows(*picture, StepOf<ProgressOnly>(params, 0.5, 1), [&](int y, uint8_t* to) {
        const uint8_t* row = picture->GetScanLine(y);
        const auto border = [&](int first, int end) {
            std::transform(row + 3 * first, row + 3 * end, to + 3 * first,
                [&](uint8_t value) { return wanted.m_restoreEdges ? value : finish(value * used); });
        };
        if (y < reach || y >= height - reach || width <= 2 * reach)
            return border(0, width);
        border(0, reach);
        border(width - reach, width);
        std::vector<int> sums(size_t(3 * (width - 2 * reach)));
        for (int i = 0; i < side * side; ++i)
            if (const int weight = weights[size_t(i)])
                std::transform(sums.begin(), sums.end(),
                    picture->GetScanLine(y - reach + i / side * spacing) + 3 * (i % side * spacing), sums.begin(),
                    [weight](int sum, uint8_t value) { return sum + weight * value; });
        std::ranges::transform(sums, to + 3 * reach, finish);
    });
}

CConvolveParams WithKernel(CConvolveParams params, const ConvolutionKernel& kernel, int spacing)
{
    params.m_matrix.assign(kernel.Cells().begin(), kernel.Cells().end());
    params.m_divisionFactor = kernel.factor;
    params.m_bias = kernel.bias;
    params.m_spacing = spacing;
    return params;
}

} // namespace orv
