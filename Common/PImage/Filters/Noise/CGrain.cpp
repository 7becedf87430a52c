#include "Common/PImage/Filters/Noise/CGrain.h"

#include "Common/PImage/Blend/BlendImage.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Filters/Geometry/CResample.h"
#include "Common/PImage/Filters/Noise/CAddNoise.h"

namespace orv {

CGrain::CGrain()
    : CImageFilter({FormatRGBA64, FormatBGRA32, FormatBGR24})
{
}

CDIBPtr CGrain::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CGrainParams>(params);
    // Grains that are finer than a preview's pixels even out in it: each pixel is the mean of many, and their softness
    // reaches less far.
    const float grainPixels = (1 + 2 * float(std::max(wanted.m_size, 1) - 1) / 99) * params.m_pixelScale;
    const float shownPixels = std::max(grainPixels, 1.0F), shown = std::min(grainPixels, 1.0F);
    const float softness = float(wanted.m_sharpness) / 15 * shown;
    const QSize whole = wanted.m_wholeSize.isEmpty() ? source->GetSize() : wanted.m_wholeSize;
    if (!m_texture || m_texture->GetSize() != whole || m_shape != std::pair(shownPixels, softness)) {
        const QSize size = QSize(int(float(whole.width()) / shownPixels), int(float(whole.height()) / shownPixels))
                               .expandedTo({1, 1});
        auto noise = StepOf<CAddNoiseParams>(params, 0, 0.2);
        noise.m_noiseImage = true;
        auto blur = StepOf<CGaussianBlurParams>(params, 0.2, 0.4);
        blur.m_radius = softness;
        auto resample = StepOf<CResampleParams>(params, 0.4, 0.8);
        resample.m_size = whole;
        const CDIBPtr grains
            = CAddNoise().Apply(CDIBFactory::GetInstance()->GetDIB(size.width(), size.height(), 24), noise);
        m_texture = CResample().Apply(softness > 0 ? CGaussianBlur().Apply(grains, blur) : grains, resample);
        m_shape = {shownPixels, softness};
    }
    CCropParams piece;
    piece.m_cropRect = {wanted.m_origin, source->GetSize()};
    const CDIBPtr texture = source->GetSize() == whole ? m_texture : CCrop().Apply(m_texture, piece);
    const IPCombineParams overlay{
        .blendMode = BlendMode::Overlay, .opacity = int(float(wanted.m_amount) * shown + 0.5F)};
    const auto last = StepOf<CGrainParams>(params, 0.8, 1);
    return texture ? CompositeImages(source, {}, texture, {}, overlay, last.ProgressFunction()) : CDIBPtr();
}

} // namespace orv
