#include "Common/PImage/Filters/Colour/CSubtractExplicit.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Private/FilterRows.h"

namespace orv {

CSubtractExplicit::CSubtractExplicit()
    : CImageFilter({FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CSubtractExplicit::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CSubtractExplicitParams&>(params);
    const CDIBPtr other = IP_ConvertPixelFormat(wanted.m_pSubtracted, source->GetPixelFormat());
    if (!other || !source->HasAlpha() || !source->IsSameSize(other))
        return {};
    const auto most = float(MostOf(*source));
    const float scale = std::clamp(wanted.m_scale, 0.0F, 1.0F), offset = std::clamp(wanted.m_offset, 0.0F, 1.0F) * most;
    return WithSamples(*source, [&]<typename Sample>(Sample) {
        return MakeRows(*source, params, [&](int y, uint8_t* row) {
            const Sample *from = RowOf<Sample>(*source, y), *less = RowOf<Sample>(*other, y);
            auto* to = reinterpret_cast<Sample*>(row);
            for (int i = 0; i < source->GetWidth() * 4; ++i)
                to[i] = i % 4 == 3 ? from[i]
                                   : Sample(std::clamp(float(from[i] - less[i]) * scale + offset + 0.5F, 0.0F, most));
        });
    });
}

} // namespace orv
