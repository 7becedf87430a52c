#include "Common/PImage/Filters/Geometry/CResample.h"

#include "Common/PImage/Filters/Geometry/EnhanceEdges.h"
#include "Common/PImage/Filters/Geometry/ResampleKernels.h"
#include "Common/PImage/Private/Premultiplied.h"
#include "Common/PImage/Scaling.h"

namespace orv {

namespace {

CDIBPtr Resample(const CDIBPtr& source, QSize size, const ResampleKernel& kernel, const Progress& progress)
{
    return ResampleBy(source, MakeLineWeights(kernel, source->GetHeight(), size.height()),
        MakeLineWeights(kernel, source->GetWidth(), size.width()), progress);
}

CDIBPtr EnlargeCrisply(const CDIBPtr& source, const CResampleParams& params)
{
    const Progress progress = params.ProgressFunction();
    const auto part = [&](int first, int last) -> Progress { // in fifths of the whole
        if (!progress)
            return {};
        return [&progress, first, last](int done, int total) {
            return progress(int(first * int64_t(total) + (last - first) * int64_t(done)), 5 * total);
        };
    };
    const float sharpness = std::clamp(params.m_sharpness, 0.0F, 1.5F);
    const CDIBPtr result = Resample(source, params.m_size, CubicKernel(sharpness), part(0, 1));
    return result && EnhanceEdges(*source, *result, sharpness, params.m_protectSkin, part(1, 5)) ? result : CDIBPtr();
}

} // namespace

CResample::CResample()
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

bool CResample::SupportsFormat(PixelFormat format, const CFilterParams& params) const
{
    const bool isCrisp = static_cast<const CResampleParams&>(params).m_method == IPR_SORVANE;
    return CImageFilter::SupportsFormat(format, params) && !(isCrisp && format == FormatGray8)
        && !(isCrisp && format == FormatGray16);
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
    const bool isLarger
        = size.width() >= source->GetWidth() && size.height() >= source->GetHeight() && size != source->GetSize();
    if (wanted.m_method == IPR_SORVANE && isLarger)
        return RunPremultiplied(source, [&](const CDIBPtr& picture) { return EnlargeCrisply(picture, wanted); });
    // A curve wider than the result would smear the whole picture over each pixel.
    const ResampleKernel& wide = KernelOf(wanted.m_method);
    const ResampleKernel& kernel = std::min(size.width(), size.height()) < wide.reach ? KernelOf(IPR_BOX) : wide;
    return Resample(source, size, kernel, params.ProgressFunction());
}

} // namespace orv
