#include "Common/PImage/Filters/Distortion/CMirror.h"

#include "Common/PImage/Private/Rearrange.h"

namespace orv {

CMirror::CMirror()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CMirror::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CMirrorParams>(params);
    return RearrangeLines(*source, wanted.m_horizontal, params, [&](int place, int count) {
        const int line = int(int64_t(count) * wanted.m_mirrorPos / 1000);
        return (line < count / 2 ? place <= line : place >= line) ? std::max(2 * line - place, 0) : place;
    });
}

} // namespace orv
