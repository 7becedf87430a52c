#include "Common/GeoMap/MapTiles.h"

#include <QFontMetricsF>
#include <QPainter>
#include <QPainterPath>

#include <cmath>

namespace {

constexpr int s_lastCoarseZoom = 5;
constexpr double s_margin = 4;     // around the tile: lines end beyond what is seen
constexpr double s_leastStep = .6; // nearer points make no difference
constexpr int s_longestName = 300;

class CTilePainter {
public:
    CTilePainter(const CMapData& data, const MapTile& tile)
        : m_data(data)
        , m_zoom(tile.zoom)
        , m_factor(MapPixelsPerWorldPixel(tile.zoom))
        , m_origin(tile.x * MapTileSize, tile.y * MapTileSize)
        , m_detail(tile.zoom <= s_lastCoarseZoom ? CMapData::Detail::Coarse : CMapData::Detail::Fine)
        , m_area(ToWorldBox(m_rect))
    {
    }

    void PaintLand(QPainter& painter, const QColor& colour) const
    {
        QPainterPath path; // odd-even: lakes are outlines, too
        for (const MapLine& line : m_data.GetLand(m_detail))
            if (line.box.Touches(m_area))
                path.addPolygon(CutToTile(GetOutline(line)));
        painter.fillPath(path, colour);
    }

    void PaintBorders(QPainter& painter, const QColor& colour) const
    {
        painter.setPen(QPen(colour, 1));
        for (const MapLine& line : m_data.GetBorders(m_detail)) {
            if (!line.box.Touches(m_area))
                continue;
            const auto points = m_data.GetPoints(line);
            const auto boxes = m_data.GetBoxes(line);
            QPolygonF seen;
            for (size_t box = 0; box < boxes.size(); ++box) {
                if (!boxes[box].Touches(m_area)) {
                    painter.drawPolyline(std::exchange(seen, {}));
                    continue;
                }
                const size_t first = box * MapLine::PointsInBox,
                             end = std::min<size_t>(first + MapLine::PointsInBox + 1, points.size());
                for (size_t i = first; i < end; ++i)
                    Add(seen, ToTile(points[i]), i + 1 == end);
            }
            painter.drawPolyline(seen);
        }
    }

    void PaintPlaces(QPainter& painter, const MapLook& look) const
    {
        const QFontMetricsF metrics(look.font);
        const QRectF near = m_rect.adjusted(-s_longestName, -20, 20, 20);
        const QRectF box((near.topLeft() + m_origin) / m_factor, near.size() / m_factor);
        painter.setFont(look.font);
        m_data.ForEachPlace(box, [&](const MapPlace& place) {
            if (place.firstZoom > m_zoom)
                return false;
            QPointF at = ToTile(place.at);
            const double world = MapWorldSize * m_factor; // the neighbour's names cross the date line
            at.rx() += at.x() < near.left() ? world : at.x() > near.right() ? -world : 0;
            if (place.kind == MapPlace::Former || !near.contains(at))
                return true;
            painter.setPen(look.text);
            painter.setBrush(look.text);
            painter.drawEllipse(at, 1.3, 1.3);
            painter.drawText(at + QPointF(5, metrics.ascent() / 2 - 1.5), m_data.GetText(place.name));
            return true;
        });
    }

private:
    [[nodiscard]] QPointF ToTile(MapPoint point) const { return QPointF(point.x, point.y) * m_factor - m_origin; }

    [[nodiscard]] MapBox ToWorldBox(const QRectF& rect) const
    {
        const QPointF first = (rect.topLeft() + m_origin) / m_factor, last = (rect.bottomRight() + m_origin) / m_factor;
        const auto within = [](double value) { return static_cast<int32_t>(std::clamp(value, -1e9, 1e9)); };
        return {within(first.x()), within(first.y()), within(last.x()), within(last.y())};
    }

    static void Add(QPolygonF& line, QPointF point, bool isWanted)
    {
        if (isWanted || line.isEmpty() || (point - line.last()).manhattanLength() >= s_leastStep)
            line.append(point);
    }

    // Where it passes the tile on one side only, one step stands for many.
    [[nodiscard]] QPolygonF GetOutline(const MapLine& line) const
    {
        const auto points = m_data.GetPoints(line);
        const auto boxes = m_data.GetBoxes(line);
        QPolygonF outline;
        for (size_t box = 0; box < boxes.size(); ++box) {
            const size_t first = box * MapLine::PointsInBox,
                         end = std::min<size_t>(first + MapLine::PointsInBox, points.size());
            Add(outline, ToTile(points[first]), true);
            if (boxes[box].Touches(m_area))
                for (size_t i = first + 1; i < end; ++i)
                    Add(outline, ToTile(points[i]), false);
            Add(outline, ToTile(points[end - 1]), true);
        }
        return outline;
    }

    // One side after the other, so that no number gets too large for the painter.
    [[nodiscard]] QPolygonF CutToTile(QPolygonF outline) const
    {
        const auto cut = [&outline](auto distance) { // inside: 0 and more
            QPolygonF inside;
            for (qsizetype i = 0; i < outline.size(); ++i) {
                const QPointF from = outline[i], to = outline[i + 1 < outline.size() ? i + 1 : 0];
                const double before = distance(from), after = distance(to);
                if (before >= 0)
                    inside.append(from);
                if ((before >= 0) != (after >= 0))
                    inside.append(from + (to - from) * (before / (before - after)));
            }
            outline = std::move(inside);
        };
        cut([this](QPointF point) { return point.x() - m_rect.left(); });
        cut([this](QPointF point) { return m_rect.right() - point.x(); });
        cut([this](QPointF point) { return point.y() - m_rect.top(); });
        cut([this](QPointF point) { return m_rect.bottom() - point.y(); });
        return outline;
    }

    const CMapData& m_data;
    const int m_zoom;
    const double m_factor;
    const QPointF m_origin;
    const CMapData::Detail m_detail;
    const QRectF m_rect{-s_margin, -s_margin, MapTileSize + 2 * s_margin, MapTileSize + 2 * s_margin};
    const MapBox m_area;
};

} // namespace

QImage PaintMapTile(const CMapData& data, const MapTile& tile, const MapLook& look, qreal scale)
{
    const int size = static_cast<int>(std::lround(MapTileSize * scale));
    QImage image(size, size, QImage::Format_RGB32);
    image.fill(look.sea);
    QPainter painter(&image);
    painter.scale(static_cast<double>(size) / MapTileSize, static_cast<double>(size) / MapTileSize);
    painter.setRenderHint(QPainter::Antialiasing);
    const CTilePainter parts(data, tile);
    parts.PaintLand(painter, look.land);
    parts.PaintBorders(painter, look.border);
    parts.PaintPlaces(painter, look);
    painter.end();
    image.setDevicePixelRatio(scale);
    return image;
}
