#include "Common/PImage/Filters/Geometry/CExpandImage.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Masks.h"

namespace orv {

CExpandImage::CExpandImage(Fill fill)
    : CImageFilter({FormatGray8, FormatGray16, FormatBGR24, FormatBGRA32, FormatRGBA64}, AlphaMode::Opaque)
    , m_fill(fill)
{
}

QSize CExpandImage::GetOutputSize(const CDIBPtr&, const CFilterParams& params) const
{
    return static_cast<const CResizeCanvasParams&>(params).m_filteredImageSize;
}

CDIBPtr CExpandImage::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto own = Clamped<CResizeCanvasParams>(params);
    const QSize size = own.m_filteredImageSize;
    if (size.isEmpty() || std::max(size.width(), size.height()) > CResizeCanvasParams::MaxSide)
        return {};
    ColorQuad colour = m_fill == Fill::Black ? ColorQuad() : own.m_background;
    if (m_fill == Fill::LikeMask) {
        const int value = IP_GetUniformGrayValue(source);
        const auto grey = uint8_t(value < 0 ? 255 : source->Is16BitPerChannel() ? value >> 8 : value);
        colour = {grey, grey, grey};
    }
    const int alpha = m_fill == Fill::Background ? own.m_alpha : m_fill == Fill::Transparent ? 0 : 0xFFFF;
    const CDIBPtr canvas = CDIBFactory::GetInstance()->GetSimilarDIB(*source, size.width(), size.height());
    if (!canvas || !IP_Fill(canvas, colour, uint16_t(alpha)))
        return {};
    IP_CopyRect(source, source->GetRect(), canvas, own.GetOffset(source->GetSize())); // it may lie wholly outside
    return canvas;
}

} // namespace orv
