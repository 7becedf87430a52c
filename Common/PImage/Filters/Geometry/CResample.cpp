#include "Common/PImage/Filters/Geometry/CResample.h"

#include "Common/PImage/Filters/Geometry/ResampleKernels.h"
#include "Common/PImage/Scaling.h"

namespace orv {

CResample::CResample()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

QSize CResample::GetOutputSize(const CDIBPtr& /*source*/, const CFilterParams& params) const
{
    return static_cast<const CResampleParams&>(params).m_size;
}

CDIBPtr CResample::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& wanted = static_cast<const CResampleParams&>(params);
    const QSize size = wanted.m_size;
    if (size.isEmpty())
        return {};
    if (wanted.m_method == IPR_SELECTION && source->GetPixelFormat() == FormatGray8)
        return IP_Resize(source, size, ResizeKind::Nearest);
    // A curve wider than the result would smear the whole picture over each pixel.
    const ResampleKernel& wide = KernelOf(wanted.m_method);
    const ResampleKernel& kernel = std::min(size.width(), size.height()) < wide.reach ? KernelOf(IPR_BOX) : wide;
    return ResampleBy(source, MakeLineWeights(kernel, source->GetHeight(), size.height()),
        MakeLineWeights(kernel, source->GetWidth(), size.width()), params.ProgressFunction());
}

} // namespace orv
