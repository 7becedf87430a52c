#include "Common/PImage/Filters/Blur/CTiltShift.h"

#include "Common/PImage/Filters/Blur/CVariableBlur.h"
#include "Common/PImage/Filters/Looks/LookSteps.h"
#include "Common/PImage/GradientMask.h"
#include "Common/PImage/Masks.h"

namespace orv {

int TiltShiftBlurInPixels(int percent, QSize wholePicture)
{
    return std::max(int(std::hypot(wholePicture.width(), wholePicture.height())) / 10, 1)
        * std::clamp(percent, 0, 10000) / 100;
}

CTiltShift::CTiltShift()
    : CImageFilter({FormatBGR24, FormatRGBA64})
{
}

CDIBPtr CTiltShift::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CTiltShiftParams>(params);
    const CDIBPtr picture
        = wanted.m_saturation == 0 ? source : Intermediate(source, "vivid", {double(wanted.m_saturation)}, [&] {
              return WithMoreColour(source, wanted.m_saturation, PartOf(params.ProgressFunction(), 0, 0.2));
          });
    if (!picture)
        return {};
    const auto ramp = [&](QPointF full, QPointF empty) {
        const auto inPixels = [&](QPointF part) {
            return QPoint(int(part.x() * source->GetWidth()), int(part.y() * source->GetHeight()));
        };
        return MakeLinearGradientMask(
            source->GetSize(), inPixels(full), inPixels(empty), PartOf(params.ProgressFunction(), 0.2, 0.3));
    };
    const CDIBPtr depth = ramp(wanted.m_startGradient, wanted.m_stopGradient);
    if (!depth || !IP_MaxMasks(depth, ramp(wanted.m_restartBlur, wanted.m_restartGradient)))
        return {};
    if (wanted.m_blurType == TiltShiftBlur::Lens) {
        CLensBlurParams lens = wanted.m_lensBlur;
        lens.m_progress = PartOf(params.ProgressFunction(), 0.3, 1);
        lens.m_pixelScale = wanted.m_pixelScale;
        lens.m_pMask = depth;
        return CLensBlur().Apply(picture, lens);
    }
    auto soft = StepOf<CVariableBlurParams>(params, 0.3, 1);
    soft.m_radius = float(wanted.m_blur) * wanted.m_pixelScale;
    soft.m_pBlurMap = depth;
    return CVariableBlur().Apply(picture, soft);
}

} // namespace orv
