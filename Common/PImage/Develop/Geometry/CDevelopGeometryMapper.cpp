#include "Common/PImage/Develop/Geometry/CDevelopGeometryMapper.h"

#include "Common/PImage/Filters/Distortion/LensModifier.h"

#include <QImage>

namespace orv {

namespace {

QPolygonF CornersOf(QSizeF size)
{
    return QList<QPointF>{{0, 0}, {size.width(), 0}, {size.width(), size.height()}, {0, size.height()}};
}

QTransform PerspectiveOf(QSize size, const CDevelopPerspectiveParams& amounts)
{
    const QPolygonF corners = CornersOf(size);
    QTransform all;
    using Moves = std::array<QPointF, 4>;
    const auto move = [&](const Moves& by) {
        QPolygonF moved = corners;
        for (int i = 0; i < 4; ++i)
            moved[i] += by[size_t(i)];
        if (QTransform step; QTransform::quadToQuad(corners, moved, step))
            all *= step;
    };
    // One side shrinks, and both grow a little.
    const double across = amounts.Horizontal * size.height() * 0.004, down = amounts.Vertical * size.width() * 0.004;
    const double left = std::max(-across, 0.0) - std::abs(across) / 12,
                 right = std::max(across, 0.0) - std::abs(across) / 12;
    const double top = std::max(-down, 0.0) - std::abs(down) / 12, bottom = std::max(down, 0.0) - std::abs(down) / 12;
    const double shearX = amounts.TrapezoidH * size.width() * 0.002,
                 shearY = amounts.TrapezoidV * size.height() * 0.002;
    std::array<Moves, 4> steps{{{{{0, left}, {0, right}, {0, -right}, {0, -left}}},
        {{{top, 0}, {-top, 0}, {-bottom, 0}, {bottom, 0}}}, {{{shearX, 0}, {shearX, 0}, {-shearX, 0}, {-shearX, 0}}},
        {{{0, -shearY}, {0, shearY}, {0, shearY}, {0, -shearY}}}}};
    if (amounts.VerticalFirst) {
        std::swap(steps[0], steps[1]);
        std::swap(steps[2], steps[3]);
    }
    std::ranges::for_each(steps, move);
    return all;
}

// So that the corrected picture just fills its frame.
int LensScalePercent(QSize size, const CDevelopLensDistortionParams& lens)
{
    if (lens.Correction <= 0)
        return 100 - lens.Correction / 10;
    if (lens.LegacyScaleCalculation)
        return 100 - lens.Correction / 14;
    const double radius = std::min(size.width(), size.height()) * 0.5 / std::hypot(size.width(), size.height());
    return int(100 * SolveDistortionRadius(lens.Correction * 0.01, radius) / radius);
}

QRect CropIn(QSize size, const QRectF& parts)
{
    const auto side = [](int length, double start, double part) {
        const int first = std::clamp(int(length * start + 0.5), 0, length - 1);
        return std::pair(first, std::clamp(int(length * part + 0.5), 1, length - first));
    };
    const auto [left, width] = side(size.width(), parts.left(), parts.width());
    const auto [top, height] = side(size.height(), parts.top(), parts.height());
    return {left, top, width, height};
}

} // namespace

DevelopGeometry::DevelopGeometry(const CDevelopParams& params, SensorOrientation sensor, Cropping cropping)
    : orientation(sensor)
    , showsBorders(cropping == Cropping::Uncropped)
{
    orientation.degrees = ((sensor.degrees / 90 + (params.HasQuarterTurn() ? params.Rotation.Rotate90 : 0)) & 3) * 90;
    if (params.HasLensDistortionCorrection())
        lens = params.LensDistortion;
    if (params.ChromaticAberration.Active) {
        redCyan = params.ChromaticAberration.RedCyan;
        blueYellow = params.ChromaticAberration.BlueYellow;
    }
    if (params.HasPerspectiveCorrection())
        perspective = params.Perspective;
    if (params.HasStraighten())
        straightenDegrees = params.Rotation.StraightenAngle;
    if (params.HasCrop() && cropping == Cropping::Cropped)
        crop.setCoords(params.Crop.Left, params.Crop.Top, params.Crop.Right, params.Crop.Bottom);
}

CDevelopGeometryMapper::CDevelopGeometryMapper(const DevelopGeometry& geometry, QSize source)
    : m_geometry(geometry)
    , m_source(source.expandedTo({1, 1}))
    , m_turned(geometry.orientation.degrees % 180 ? m_source.transposed() : m_source)
    , m_bend(geometry.lens.Correction * 0.01)
    , m_lensScale(LensScalePercent(m_turned, geometry.lens) * 0.01)
    , m_slants(geometry.perspective.Active || geometry.straightenDegrees != 0)
{
    m_turn = QImage::trueMatrix(QTransform::fromScale(geometry.orientation.mirror ? -1 : 1, 1)
            * QTransform().rotate(geometry.orientation.degrees),
        m_source.width(), m_source.height());
    m_unturn = m_turn.inverted();

    if (geometry.lens.IsAutoCorrectionEnabled) {
        m_pLens = CreateLensModifier(geometry.lens.Auto);
        if (!m_pLens->Prepare(m_turned))
            m_pLens.reset();
    }
    m_partsColours = geometry.redCyan || geometry.blueYellow || (m_pLens && m_pLens->IsPerChannel());
    m_bends = m_bend != 0 || m_pLens || m_partsColours;

    m_uncropped = m_turned;
    if (m_slants) {
        m_slant = PerspectiveOf(m_turned, geometry.perspective) * QTransform().rotate(geometry.straightenDegrees);
        const QRectF bounds = m_slant.map(CornersOf(m_turned)).boundingRect();
        m_uncropped = bounds.size().toSize().expandedTo({1, 1});
        m_slant *= QTransform::fromTranslate(
            m_uncropped.width() / 2.0 - bounds.center().x(), m_uncropped.height() / 2.0 - bounds.center().y());
        m_unslant = m_slant.inverted();
    }
    m_crop = CropIn(m_uncropped, geometry.crop);
}

ChannelPlaces CDevelopGeometryMapper::ThroughProfile(QPointF place) const
{
    if (!m_pLens)
        return {place, place, place};
    const QPoint pixel(int(std::clamp(place.x(), -1e6, 1e6)), int(std::clamp(place.y(), -1e6, 1e6)));
    ChannelPlaces from;
    m_pLens->MapPixels(pixel, {&from, 1});
    const QPointF rest = place - pixel; // within a pixel nothing is bent
    return {from.red + rest, from.green + rest, from.blue + rest};
}

QPointF CDevelopGeometryMapper::Unbent(QPointF place, double stretch) const
{
    const QPointF centre(m_turned.width() / 2.0, m_turned.height() / 2.0),
        away = (place - centre) * (stretch / m_lensScale);
    const double radius = LengthOf(away) / (2 * LengthOf(centre));
    if (m_bend == 0 || radius == 0)
        return centre + away;
    // Nothing is bent so far outwards: any place beyond the picture will do.
    const double top = m_bend < 0 ? 1 / std::sqrt(-3 * m_bend) : 1e9;
    return centre + away * (radius < top / 1.5 ? SolveDistortionRadius(m_bend, radius) / radius : 1.5);
}

ChannelPlaces CDevelopGeometryMapper::MapChannelsToSource(QPointF output) const
{
    const ChannelPlaces bent = ThroughProfile(m_unslant.map(output + m_crop.topLeft()));
    const QPointF green = m_unturn.map(Unbent(bent.green, 1));
    if (!m_partsColours)
        return {green, green, green};
    return {m_unturn.map(Unbent(bent.red, 1 - m_geometry.redCyan * 0.00008)), green,
        m_unturn.map(Unbent(bent.blue, 1 + m_geometry.blueYellow * 0.00008))};
}

QPointF CDevelopGeometryMapper::MapToOutput(QPointF source) const
{
    const QPointF centre(m_turned.width() / 2.0, m_turned.height() / 2.0), away = m_turn.map(source) - centre;
    const double radius = LengthOf(away) / (2 * LengthOf(centre));
    const QPointF wanted = centre + away * ((1 + m_bend * radius * radius) * m_lensScale);
    QPointF place = wanted;
    for (int round = 0; m_pLens && round < 12; ++round) // a profile only knows the way back
        place += wanted - ThroughProfile(place).green;
    return m_slant.map(place) - m_crop.topLeft();
}

QPolygonF CDevelopGeometryMapper::GetOutline() const
{
    const QPolygonF corners = CornersOf(m_turned);
    const int steps = m_bend != 0 || m_pLens ? 32 : 1;
    QPolygonF outline;
    for (int side = 0; side < 4; ++side)
        for (int step = 0; step < steps; ++step)
            outline << MapToOutput(
                m_unturn.map(corners[side] + (corners[(side + 1) % 4] - corners[side]) * step / steps));
    return outline;
}

QRectF CDevelopGeometryMapper::NormalizedEyeRect(const CDevelopRedEyeParams::Eye& eye) const
{
    const double radius = eye.Size * std::hypot(m_source.width(), m_source.height());
    const QPointF reach(radius / m_source.width(), radius / m_source.height());
    return {eye.Position - reach, eye.Position + reach};
}

QRectF CDevelopGeometryMapper::EyeRect(const CDevelopRedEyeParams::Eye& eye) const
{
    const double radius = eye.Size * std::hypot(m_source.width(), m_source.height());
    const QPointF centre = MapToOutput({eye.Position.x() * m_source.width(), eye.Position.y() * m_source.height()});
    return {centre - QPointF(radius, radius), centre + QPointF(radius, radius)};
}

QSize GetDevelopedSize(QSize source, const DevelopGeometry& geometry)
{
    DevelopGeometry withoutLens = geometry; // it changes no size
    withoutLens.lens.Reset();
    return CDevelopGeometryMapper(withoutLens, source).GetOutputSize();
}

QSize FindDecodeSizeForTarget(QSize target, QSize full, const DevelopGeometry& geometry)
{
    const QSize developed = GetDevelopedSize(full, geometry);
    const double part
        = std::min(double(target.width()) / developed.width(), double(target.height()) / developed.height());
    const int percent = std::clamp(int(part * 100) + 1, 3, 100);
    return QSize(full.width() * percent / 100, full.height() * percent / 100).expandedTo({1, 1});
}

} // namespace orv
