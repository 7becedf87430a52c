#include "Common/PImage/Filters/Detail/CSkeletonize.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

struct Ring {
    int bright = 0, rises = 0; // of the eight neighbours; from dark to bright, going round
    bool above = false, below = false, left = false, right = false;
};

int SumOf(const uint8_t* pixel)
{
    return pixel[0] + pixel[1] + pixel[2];
}

Ring Inspect(const uint8_t* pixel, ptrdiff_t stride)
{
    const std::array<ptrdiff_t, 8> around{stride - 3, stride, stride + 3, 3, 3 - stride, -stride, -3 - stride, -3};
    std::array<bool, 8> lit{};
    std::ranges::transform(around, lit.begin(), [&](ptrdiff_t way) { return SumOf(pixel + way) > 400; });
    Ring ring{.above = lit[1], .below = lit[5], .left = lit[7], .right = lit[3]};
    for (size_t i = 0; i < 8; ++i) {
        ring.bright += lit[i];
        ring.rises += !lit[i] && lit[(i + 1) % 8];
    }
    return ring;
}

bool CanGo(const uint8_t* pixel, ptrdiff_t stride)
{
    const Ring own = Inspect(pixel, stride);
    if (own.bright < 2 || own.bright > 6 || own.rises != 1)
        return false;
    const int left = Inspect(pixel - 3, stride).rises;
    const bool isOpen = !own.above && !own.right;
    return ((isOpen && !own.left) || left > 0)
        && ((isOpen && !own.below) || left + Inspect(pixel + 3, stride).rises > 0);
}

} // namespace

CSkeletonize::CSkeletonize()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CSkeletonize::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const CDIBPtr result = source->GetBitCount() == 24 ? CDIBFactory::GetInstance()->Clone(source) : CDIBPtr();
    if (!result)
        return {};
    const Progress progress = params.ProgressFunction();
    // Each pixel that goes changes what its neighbours may do: one thread.
    for (bool hasChanged = true; std::exchange(hasChanged, false);)
        for (int y = 2; y < result->GetHeight() - 2; ++y) {
            uint8_t* pixel = result->GetScanLine(y) + 6;
            for (int x = 2; x < result->GetWidth() - 2; ++x, pixel += 3)
                if (SumOf(pixel) >= 400 && CanGo(pixel, ptrdiff_t(result->GetStride()))) {
                    std::fill_n(pixel, 3, 0);
                    hasChanged = true;
                }
            if (progress && !progress(y, result->GetHeight()))
                return {};
        }
    return result;
}

} // namespace orv
