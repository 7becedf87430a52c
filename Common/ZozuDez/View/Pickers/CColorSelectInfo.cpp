#include "Common/ZozuDez/View/Pickers/CColorSelectInfo.h"

#include "Common/PImage/CDIB.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ZozuDez/View/CEditDIBView.h"

#include <QPainter>

#include <cstring>

namespace orv {

namespace {

constexpr QSize InfoSize(100, 56);
constexpr int InfoGap = 24;

QRgba64 ReadPixel(const CDIB& image, QPoint at)
{
    uint64_t deep = 0;
    const ColorQuad colour = image.GetPixel(at.x(), at.y(), &deep);
    if (image.GetPixelFormat() == FormatGray16) {
        uint16_t grey = 0;
        std::memcpy(&grey, image.GetScanLine(image.GetHeight() - 1 - at.y()) + ptrdiff_t(at.x()) * 2, 2);
        return qRgba64(grey, grey, grey, 0xFFFF);
    }
    return image.GetBitCount() == 64 ? QRgba64::fromRgba64(deep)
                                     : QRgba64::fromRgba(colour.red, colour.green, colour.blue, 255);
}

} // namespace

QColor SampleColour(const CDIBPtr& image, QPoint pixel, SampleFormat format, bool isSinglePixel)
{
    if (!image || !image->GetRect().contains(pixel))
        return {};
    const bool isDeep = format == SampleFormat::Bits16;
    const int reach = isSinglePixel ? 0 : isDeep ? 3 : 1;
    const QRect area = QRect(pixel, pixel).adjusted(-reach, -reach, reach, reach) & image->GetRect();
    std::array<double, 3> sums{};
    double weights = 0;
    for (int y = area.top(); y <= area.bottom(); ++y)
        for (int x = area.left(); x <= area.right(); ++x) {
            const double weight = isDeep ? 1 - std::hypot(x - pixel.x(), y - pixel.y()) / std::sqrt(18.0) : 1;
            const QRgba64 colour = ReadPixel(*image, {x, y});
            const std::array channels{colour.red(), colour.green(), colour.blue()};
            for (size_t i = 0; i < 3; ++i)
                sums[i] += weight * (isDeep ? channels[i] : channels[i] >> 8);
            weights += weight;
        }
    const auto mean = [&](size_t i) { return uint16_t(sums[i] / weights + (isDeep ? 0.5 : 0)); };
    return isDeep ? QColor::fromRgba64(mean(0), mean(1), mean(2)) : QColor(mean(0), mean(1), mean(2));
}

QColor ColourSampler::At(const CEditDIBView& view, QPointF imagePoint) const
{
    const CDIBPtr image = source ? source
        : samplesBackground      ? view.GetBottomLayerImage()
                                 : view.GetCurrentPixelLayerImage();
    if (!image || view.GetImageSize().isEmpty())
        return {};
    // A layer may be larger than the canvas; any other picture stands for it.
    const bool isLayer = !source && image != view.GetImage();
    const double scale = isLayer ? 1 : double(image->GetWidth()) / view.GetImageSize().width();
    const QPoint pixel(int(std::floor(imagePoint.x() * scale)), int(std::floor(imagePoint.y() * scale)));
    return SampleColour(image, pixel, format, view.GetZoom() >= 2);
}

QRect CColorSelectInfo::PlaceIn(const CEditDIBView& view) const
{
    QRect place(m_pointer.toPoint() + QPoint(InfoGap, -InfoSize.height() / 2), InfoSize);
    if (place.right() >= view.width())
        place.moveRight(int(m_pointer.x()) - InfoGap);
    place.moveTop(std::max(std::min(place.top(), view.height() - place.height()), 0));
    return place;
}

void CColorSelectInfo::Invalidate(CEditDIBView* view) const
{
    if (view && HasColor())
        view->update(PlaceIn(*view));
}

void CColorSelectInfo::SetColor(CEditDIBView* view, const QColor& colour)
{
    Invalidate(view);
    m_colour = colour;
    Invalidate(view);
}

void CColorSelectInfo::MoveTo(CEditDIBView* view, QPointF pointer)
{
    Invalidate(view);
    m_pointer = pointer;
    Invalidate(view);
}

void CColorSelectInfo::Draw(QPainter& painter, const CEditDIBView& view) const
{
    if (!HasColor())
        return;
    const QRect place = PlaceIn(view);
    Look::Box(painter, place, Look::Pane(), Look::Line());
    Look::Box(
        painter, QRect(place.x() + 6, place.y() + 6, 40, place.height() - 12), view.ToScreenColour(m_colour), {}, 3);
    painter.setFont(Look::Small());
    QRect row(place.x() + 54, place.y() + 4, place.width() - 62, 16);
    for (const auto& [name, value] :
        {std::pair(u'R', m_colour.red()), {u'G', m_colour.green()}, {u'B', m_colour.blue()}}) {
        painter.setPen(Look::Dim());
        painter.drawText(row, Qt::AlignLeft | Qt::AlignVCenter, QChar(name));
        painter.setPen(Look::Text());
        painter.drawText(row, Qt::AlignRight | Qt::AlignVCenter, QString::number(value));
        row.translate(0, row.height());
    }
}

} // namespace orv
