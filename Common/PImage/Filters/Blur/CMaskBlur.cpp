#include "Common/PImage/Filters/Blur/CMaskBlur.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Measure.h"

namespace orv {

CMaskBlur::CMaskBlur()
    : CImageFilter({FormatGray8, FormatBGRA32})
{
}

CDIBPtr CMaskBlur::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const float wanted = float(static_cast<const CMaskBlurParams&>(params).m_radius) * params.m_pixelScale;
    const float radius = std::min(wanted, 3000.0F); // the most that the blur takes
    const QRect content = IP_GetContentBounds(source);
    CDIBFactory& factory = *CDIBFactory::GetInstance();
    const CDIBPtr result = factory.Clone(source);
    if (!result || radius <= 0 || content.isEmpty())
        return result;

    const int margin = int(std::ceil(radius)) + 1;
    const QRect area = content.adjusted(-margin, -margin, margin, margin) & source->GetRect();
    const CDIBPtr part = factory.GetSimilarDIB(*source, area.width(), area.height());
    if (!part || !IP_CopyRect(source, area, part, {}))
        return {};
    auto blur = StepOf<CGaussianBlurParams>(params);
    blur.m_pixelScale = 1;
    blur.m_radius = radius;
    const CDIBPtr blurred = CGaussianBlur().Apply(part, blur);
    return blurred && IP_CopyRect(blurred, blurred->GetRect(), result, area.topLeft()) ? result : CDIBPtr();
}

} // namespace orv
