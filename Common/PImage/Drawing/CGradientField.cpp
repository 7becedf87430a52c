#include "Common/PImage/Drawing/CGradientField.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Drawing/PaintSurface.h"
#include "Common/PImage/Drawing/ShapeInstructions.h"

#include <QLineF>

#include <cmath>

namespace orv {

namespace {

constexpr int BellSteps = 2048;

float Bell(float part)
{
    static const auto s_table = [] {
        std::array<float, BellSteps + 2> table{};
        for (size_t i = 0; i < table.size(); ++i)
            table[i] = float(std::exp(-5 * std::pow(double(i) / BellSteps, 2)));
        return table;
    }();
    if (part <= 0 || part > 1)
        return part <= 0;
    const float place = part * BellSteps;
    const auto step = size_t(place);
    return s_table[step] + (s_table[step + 1] - s_table[step]) * (place - float(step));
}

} // namespace

CGradientField::CGradientField(const CGradientInstructions& gradient, QSize picture, const QTransform& toPixels)
    : m_isRadial(gradient.IsRadial)
    , m_isReversed(gradient.Reverse)
    , m_feathering(float(std::clamp(gradient.Feathering, 0, 100)) / 100)
    , m_exponent(2 + 0.06F * float(std::clamp(gradient.Squareness, 0, 100)))
{
    const QTransform toPicture = QTransform::fromScale(picture.width(), picture.height());
    const QLineF axis = toPicture.map(QLineF(gradient.Points[0], gradient.Points[1]));
    const double length = std::max(axis.length(), 1.0),
                 breadth = std::max(toPicture.map(QLineF(gradient.Points[2], gradient.Points[3])).length(), 1.0);
    const QPointF origin = m_isRadial ? axis.center() : axis.p1();
    const QTransform fromUnit = QTransform::fromTranslate(origin.x(), origin.y())
                                    .rotate(-axis.angle())
                                    .scale(m_isRadial ? length / 2 : length, breadth / 2);
    m_toUnit = (fromUnit * toPixels).inverted();
    if (!m_isRadial && axis.length() == 0)
        m_toUnit = QTransform::fromScale(0, 0); // all of it lies at the start
    if (m_isRadial)                             // a hard edge is still smooth over one pixel
        m_feathering = std::max(m_feathering, float(std::min(2 / (std::min(length, breadth) * toPixels.m11()), 1.0)));
}

float CGradientField::RadialAt(float along, float across) const
{
    along = std::abs(along);
    across = std::abs(across);
    if (std::max(along, across) >= 1)
        return 1;
    float radius = std::sqrt(along * along + across * across); // never less than the superellipse's
    if (m_exponent > 2 && radius > 1 - m_feathering)
        radius = std::pow(std::pow(along, m_exponent) + std::pow(across, m_exponent), 1 / m_exponent);
    const float rise = std::clamp(1 - (1 - radius) / m_feathering, 0.F, 1.F);
    return rise * rise * (3 - 2 * rise);
}

void CGradientField::GetRow(int y, std::span<float> values) const
{
    const QPointF first = m_toUnit.map(QPointF(0.5, y + 0.5));
    const double stepAlong = m_toUnit.m11(), stepAcross = m_toUnit.m12();
    for (size_t x = 0; x < values.size(); ++x) {
        const auto along = float(first.x() + double(x) * stepAlong);
        const float value = m_isRadial ? RadialAt(along, float(first.y() + double(x) * stepAcross)) : Bell(along);
        values[x] = m_isRadial && m_isReversed ? 1 - value : value;
    }
}

CDIBPtr CreateGradientMask(const CGradientInstructions& gradient, QSize size, const Progress& progress)
{
    const CDIBPtr mask = CDIBFactory::GetInstance()->GetGrayDIB(size.width(), size.height());
    if (!mask)
        return {};
    const CGradientField field(gradient, size);
    const auto rows = [&](int first, int end) {
        std::vector<float> values(size_t(size.width()));
        for (int y = first; y < end; ++y) {
            field.GetRow(y, values);
            uint8_t* row = PixelAt(*mask, 0, y);
            for (int x = 0; x < size.width(); ++x)
                row[x] = uint8_t(values[size_t(x)] * 255 + GetDither(x, y));
        }
    };
    return ParallelRows(size.height(), 16, rows, progress) ? mask : CDIBPtr();
}

} // namespace orv
