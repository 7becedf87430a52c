#include "Common/PImage/Filters/Overlays/WatermarkRenderer.h"

#include "Common/PImage/Alpha.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Masks.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Scaling.h"

namespace orv {

QRect WatermarkRenderer::Place(const CWatermarkParams& params, QSize pictureSize)
{
    const QSize original = params.m_originalRect.isEmpty() ? pictureSize : params.m_originalRect.size();
    const double across = double(pictureSize.width()) / original.width(),
                 down = double(pictureSize.height()) / original.height();
    const auto side = [scale = std::min(across, down)](int start, int length, double stretch, int room) {
        const double size = length * scale;
        const bool isNearer = (start + length / 2.0) * stretch <= room / 2.0;
        const auto whole = [](double value) { return int(std::lround(std::clamp(value, -1e6, 1e6))); };
        return std::pair(whole(isNearer ? start * stretch : (start + length) * stretch - size),
            length > 0 ? std::max(whole(size), 1) : 0);
    };
    const auto [left, width] = side(params.m_imageRect.x(), params.m_imageRect.width(), across, pictureSize.width());
    const auto [top, height] = side(params.m_imageRect.y(), params.m_imageRect.height(), down, pictureSize.height());
    return {left, top, width, height};
}

OverlayPicture WatermarkRenderer::Render(const CWatermarkParams& params, const QRect& place, Quality quality)
{
    const CDIBPtr& image = params.m_pImage;
    if (!image || place.isEmpty())
        return {};
    CDIBPtr mask;
    if (params.m_applyAlphaChannel && image->HasAlpha())
        mask = Gray8Of(IP_ExtractAlpha(image));
    else if (params.m_applyTransparency)
        mask = IP_MaskFromColorKey(IP_ConvertPixelFormat(image, FormatBGR24), params.m_transColor);
    else
        mask = FilledGray(image->GetSize(), 255);

    // Resampled as one, the hidden colours leave no rim.
    CDIBPtr layer = OverlayPicture{image, mask}.ToLayer();
    const bool isQuick = quality == Quality::Draft && std::max(place.width(), place.height()) >= 1000;
    if (layer && layer->GetSize() != place.size())
        layer = IP_Resample(layer, place.size(), isQuick ? IPR_BOX : IPR_LANCZOS);
    if (!layer)
        return {};
    mask = Gray8Of(IP_ExtractAlpha(layer));
    IP_SetConstantAlpha(layer, 1);
    return {layer, mask, place.topLeft()};
}

WatermarkRenderer::WatermarkRenderer()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr WatermarkRenderer::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CWatermarkParams>(params);
    const QRect place = Place(wanted, source->GetSize());
    const Progress progress = params.ProgressFunction();
    const bool isHuge = double(place.width()) * place.height() > 16.0 * source->GetWidth() * source->GetHeight() + 1e6;
    if (source->GetBitCount() < 24 || isHuge || (progress && !progress(0, 1)))
        return {};
    const CDIBPtr result = CDIBFactory::GetInstance()->Clone(source);
    return Render(wanted, place).BlendOnto(result, wanted.m_blendMode, wanted.m_opacity) ? result : CDIBPtr();
}

} // namespace orv
