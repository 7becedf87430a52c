// One stroke of cloning or healing, on the undeveloped picture.
#include "Common/PImage/Colour/CCurveTable.h"
#include "Common/PImage/Develop/Private/CSourceStage.h"
#include "Common/PImage/Develop/Private/MovePixels.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Repair/CRepairBrush.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"

#include <QImage>
#include <QPainter>

#include <cstring>

namespace orv {

namespace {

constexpr int s_healTool = 11, s_blendedCloneTool = 17;

uint16_t* PixelAt(CDIB& picture, QPoint at)
{
    return reinterpret_cast<uint16_t*>(picture.GetScanLine(picture.GetHeight() - 1 - at.y())) + 4 * at.x();
}

// Each point touches the one before.
QPolygon Densified(const QPolygon& line)
{
    QPolygon dense{line.first()};
    for (const QPoint to : line) {
        const QPoint from = dense.last(), way = to - from;
        for (int step = 1, steps = std::max(std::abs(way.x()), std::abs(way.y())); step <= steps; ++step)
            dense << from + way * (double(step) / steps);
    }
    return dense;
}

CDIBPtr DrawStroke(QSize size, const QPolygon& line, int diameter)
{
    QImage drawn(size, QImage::Format_Alpha8);
    if (drawn.isNull())
        throw std::bad_alloc();
    drawn.fill(0);
    QPainter painter(&drawn);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::black, diameter, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.translate(0.5, 0.5);
    painter.drawPoint(line.first());
    painter.drawPolyline(line);
    painter.end();
    const CDIBPtr mask = NewPicture(size, 8);
    for (int y = 0; y < size.height(); ++y)
        std::memcpy(mask->GetScanLine(size.height() - 1 - y), drawn.constScanLine(y), size_t(size.width()));
    return mask;
}

// The brushes judge as the eye does, so a sensor's values are balanced and bent for them.
class CRepairSpace {
public:
    explicit CRepairSpace(const RAWRenderSettings* raw)
        : m_raw(raw)
    {
    }

    [[nodiscard]] uint16_t Encode(uint16_t value, size_t channel) const
    {
        static const CCurveTable s_bent([](double light) { return std::pow(light, 1 / 1.8); });
        return m_raw ? uint16_t(s_bent(float(value) / Range(channel)) * 65535 + 0.5F) : value;
    }
    [[nodiscard]] uint16_t Decode(uint16_t value, size_t channel) const
    {
        static const CCurveTable s_straight([](double bent) { return std::pow(bent, 1.8); });
        return m_raw ? uint16_t(std::min(s_straight(float(value) / 65535) * Range(channel) + 0.5F, 65535.0F)) : value;
    }

private:
    [[nodiscard]] float Range(size_t channel) const
    {
        return float(m_raw->whiteLevel * std::ranges::max(m_raw->asShotMultipliers)
            / std::max(m_raw->asShotMultipliers[channel], 1.0));
    }

    const RAWRenderSettings* m_raw;
};

void Clone(CDIB& picture, const QRect& area, QPoint offset, const CDIB& mask)
{
    const auto count = size_t(4 * area.width());
    std::vector<uint16_t> lent; // the two areas may overlap
    for (int y = area.top(); y <= area.bottom(); ++y)
        std::copy_n(PixelAt(picture, QPoint(area.left(), y) + offset), count, std::back_inserter(lent));
    for (int y = 0; y < area.height(); ++y) {
        const uint8_t* weights = mask.GetScanLine(area.height() - 1 - y);
        uint16_t* to = PixelAt(picture, {area.left(), area.top() + y});
        for (size_t i = 0; i < count; ++i)
            to[i] += uint16_t((lent[size_t(y) * count + i] - to[i]) * weights[i / 4] / 255);
    }
}

// The brush gets a picture of the two areas alone, one above the other.
void Heal(CDIB& picture, const QRect& area, QPoint offset, CImageFilter&& brush, CRepairBrushParams stroke,
    const RAWRenderSettings* raw)
{
    const CRepairSpace space(raw);
    const QPoint down(0, area.height());
    const CDIBPtr both = NewPicture({area.width(), 2 * area.height()});
    const auto eachPixel = [&](const auto& body) {
        for (int y = 0; y < area.height(); ++y)
            for (int x = 0; x < area.width(); ++x)
                body(QPoint(x, y));
    };
    const auto encode = [&](const uint16_t* from, uint16_t* to) {
        for (size_t c = 0; c < 3; ++c)
            to[c] = space.Encode(from[c], c);
        to[3] = 65535;
    };
    eachPixel([&](QPoint at) {
        encode(PixelAt(picture, area.topLeft() + at), PixelAt(*both, at));
        encode(PixelAt(picture, area.topLeft() + at + offset), PixelAt(*both, at + down));
    });
    stroke.m_pImage = DrawStroke(both->GetSize(), stroke.m_points, stroke.m_nibWidth);
    stroke.m_points = Densified(stroke.m_points);
    stroke.m_bounds = QRect({}, area.size());
    stroke.m_position = down;
    const CDIBPtr healed = Needed(brush.Apply(both, stroke));
    eachPixel([&](QPoint at) {
        const uint16_t *before = PixelAt(*both, at), *after = PixelAt(*healed, at);
        uint16_t* to = PixelAt(picture, area.topLeft() + at);
        if (std::equal(before, before + 3, after))
            return;
        const int green = to[1];
        for (size_t c = 0; c < 3; ++c)
            to[c] = space.Decode(after[c], c);
        if (raw && raw->channelCount == 4) // it goes along with its nearest colour
            to[3] = uint16_t(std::clamp(to[3] + to[1] - green, 0, 65535));
    });
}

} // namespace

void ApplyRepairStroke(CDIB& picture, QStringView text, const RAWRenderSettings* raw)
{
    CRepairToolInstructions stroke;
    if (!stroke.SetText(text))
        return;
    const QSize size = picture.GetSize();
    const auto placeOf = [&](QPointF parts) {
        return QPointF(
            std::clamp(parts.x(), -2.0, 3.0) * size.width(), std::clamp(parts.y(), -2.0, 3.0) * size.height())
            .toPoint();
    };
    QPolygon line;
    for (const QPointF point : stroke.Points)
        if (picture.GetRect().contains(placeOf(point)))
            line << placeOf(point);
    const int most = std::min(size.width(), size.height());
    const int diameter = std::clamp(stroke.GetDiameter(size), 1, most),
              feather = std::clamp(stroke.GetFeatherWidth(size), 0, most);
    const int reach = diameter + feather;
    const QPoint offset = placeOf(stroke.SourcePoint) - placeOf(stroke.AnchorPoint);
    const QRect area
        = CRepairBrush::ClipRects(size, line.boundingRect().adjusted(-reach, -reach, reach, reach), offset);
    if (line.empty() || area.isEmpty())
        return;

    CRepairBrushParams brush;
    brush.m_points = line.translated(-area.topLeft());
    brush.m_nibWidth = diameter;
    brush.m_feathering = feather;
    if (stroke.ToolNumber == s_healTool)
        return Heal(picture, area, offset, CRepairBrush(), brush, raw);
    if (stroke.ToolNumber == s_blendedCloneTool)
        return Heal(picture, area, offset, CBlendedCloneBrush(), brush, raw);
    const CDIBPtr mask = DrawStroke(area.size(), brush.m_points, diameter);
    CGaussianBlurParams blur;
    blur.m_radius = float(feather);
    Clone(picture, area, offset, feather > 0 ? *Needed(CGaussianBlur().Apply(mask, blur)) : *mask);
}

} // namespace orv
