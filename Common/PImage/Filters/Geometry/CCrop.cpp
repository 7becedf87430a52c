#include "Common/PImage/Filters/Geometry/CCrop.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Fill.h"

#include <cstring>

namespace orv {

CCrop::CCrop()
    : CImageFilter({FormatGray1, FormatPalette1, FormatGray4, FormatPalette4, FormatGray8, FormatPalette8, FormatRGB555,
        FormatBGR24, FormatBGRA32, FormatRGBA64, FormatGray16})
{
}

QSize CCrop::GetOutputSize(const CDIBPtr& /*source*/, const CFilterParams& params) const
{
    return static_cast<const CCropParams&>(params).m_cropRect.size();
}

CDIBPtr CCrop::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const QRect part = static_cast<const CCropParams&>(params).m_cropRect;
    if (part.isEmpty() || !source->GetRect().contains(part))
        return {};
    const CDIBPtr result = CDIBFactory::GetInstance()->GetSimilarDIB(*source, part.width(), part.height());
    if (result.IsEmpty())
        return {};
    if (source->GetBitCount() < 8)
        std::memset(result->GetBits(), 0, result->GetImageBytes()); // the bits behind the last pixel
    return IP_CopyRect(source, part, result, {}) ? result : CDIBPtr();
}

} // namespace orv
