#include "Common/PImage/Filters/Artistic/CPixelate.h"

#include "Common/PImage/Private/FilterTools.h"

namespace orv {

CPixelate::CPixelate()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CPixelate::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CPixelateParams>(params);
    const CDIBPtr result = source->GetBitCount() >= 24 ? CDIBFactory::GetInstance()->Clone(source) : CDIBPtr();
    // Whole pixels of the whole picture, so that a preview has the same blocks.
    const auto side = [&](int thousandths) {
        const double pixels = std::floor(thousandths * 0.001 * source->GetDiagonal() / wanted.m_pixelScale);
        return std::max(std::max(pixels, 2.0) * wanted.m_pixelScale, 1.0);
    };
    const double width = side(wanted.m_horizontalWidth),
                 height = wanted.m_square ? width : side(wanted.m_verticalWidth);
    const int across = int(std::ceil(source->GetWidth() / width)), up = int(std::ceil(source->GetHeight() / height));
    const auto flatten = [&](int index) {
        const auto corner = [&](int more) {
            return QPoint(int((index % across + more) * width), int((index / across + more) * height));
        };
        const QRect block = QRect(corner(0), corner(1) - QPoint(1, 1)) & source->GetRect();
        int64_t red = 0, green = 0, blue = 0;
        for (int y = block.top(); y <= block.bottom(); ++y)
            for (int x = block.left(); x <= block.right(); ++x) {
                const Rgb colour = ColourAt(*source, x, y);
                red += colour.red;
                green += colour.green;
                blue += colour.blue;
            }
        const int64_t count = std::max(int64_t(block.width()) * block.height(), int64_t(1));
        const Rgb mean{int(red / count), int(green / count), int(blue / count)};
        for (int y = block.top(); y <= block.bottom(); ++y)
            for (int x = block.left(); x <= block.right(); ++x)
                SetColourAt(*result, x, y, mean);
    };
    return result && EachRow(across * up, params.ProgressFunction(), flatten, 1) ? result : CDIBPtr();
}

} // namespace orv
