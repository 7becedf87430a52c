#include "Common/PImage/Filters/Distortion/CShear.h"

#include "Common/PImage/Private/FilterRows.h"

#include <cmath>

namespace orv {

CShear::CShear()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CShear::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CShearParams&>(params);
    const double slope = wanted.m_amount * 0.003, part = wanted.m_fulcrum * 0.001 + 0.5;
    const QPointF fulcrum(std::trunc(part * source->GetWidth()), std::trunc(part * source->GetHeight()));
    const CSampler sampler(*source, {.quality = wanted.m_quality, .fill = wanted.m_color});
    return WarpPicture(sampler, source->GetSize(), params, [&](QPointF at) {
        const QPointF slid = (at - fulcrum) * slope;
        return at + (wanted.m_horizontal ? QPointF(0, slid.x()) : QPointF(slid.y(), 0));
    });
}

} // namespace orv
