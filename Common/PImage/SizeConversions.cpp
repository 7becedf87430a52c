#include "Common/PImage/SizeConversions.h"

namespace orv {

namespace {

double PixelsPer(LengthUnit unit, PrintResolution resolution)
{
    if (unit == LengthUnit::Pixels)
        return 1;
    const double perInch = resolution.unit == PrintResolution::PerCentimetre ? resolution.dots * 2.54 : resolution.dots;
    return unit == LengthUnit::Inches ? perInch : perInch / 2.54;
}

} // namespace

QRect ScaleRect(const QRect& rect, float factor)
{
    const auto scaled = [factor](int edge) { return int(float(edge) * factor + 0.5F); };
    const int left = scaled(rect.x()), top = scaled(rect.y());
    return {left, top, scaled(rect.x() + rect.width()) - left, scaled(rect.y() + rect.height()) - top};
}

QSize ComputeScaledRect(QSize reference, QSize wanted, ScaledRectType type, bool keepProportions)
{
    if (reference.isEmpty())
        return wanted;
    const auto [shorter, longer] = std::minmax({reference.width(), reference.height()});
    const auto scaled = [&](double to, int from) {
        return QSize(int(reference.width() * to / from + 0.5), int(reference.height() * to / from + 0.5));
    };
    const auto isUpright = [](QSize size) { return size.width() < size.height(); };
    switch (type) {
    case ScaledRectType::Box:
        if (!keepProportions)
            return wanted;
        return int64_t(wanted.width()) * reference.height() <= int64_t(reference.width()) * wanted.height()
            ? scaled(wanted.width(), reference.width())
            : scaled(wanted.height(), reference.height());
    case ScaledRectType::TurnedBox:
        if (keepProportions)
            return scaled(std::min(wanted.width(), wanted.height()), shorter);
        return isUpright(reference) == isUpright(wanted) ? wanted : wanted.transposed();
    case ScaledRectType::LongSide:
        return scaled(wanted.height(), longer);
    case ScaledRectType::ShortSide:
        return scaled(wanted.height(), shorter);
    }
    return wanted;
}

QSizeF ConvertSizeToPixels(QSizeF size, LengthUnit unit, PrintResolution resolution)
{
    return size * PixelsPer(unit, resolution);
}

QSizeF ConvertSizeUnits(
    QSizeF size, LengthUnit from, PrintResolution fromResolution, LengthUnit to, PrintResolution toResolution)
{
    return size * (PixelsPer(from, fromResolution) / PixelsPer(to, toResolution));
}

} // namespace orv
