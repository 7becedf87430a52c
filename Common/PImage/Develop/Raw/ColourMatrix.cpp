#include "Common/PImage/Develop/Raw/ColourMatrix.h"

#include "Common/PImage/Colour/CCurveTable.h"

namespace orv {

namespace {

DevelopColourSpace SpaceOf(QPointF red, QPointF green, QPointF blue, QPointF white, double gamma)
{
    ColourMatrix primaries;
    for (size_t column = 0; const QPointF xy : {red, green, blue}) {
        primaries.rows[0][column] = xy.x();
        primaries.rows[1][column] = xy.y();
        primaries.rows[2][column++] = 1 - xy.x() - xy.y();
    }
    return {AdaptWhite(white, WhiteD50) * primaries * ColourMatrix::Diagonal(primaries.Inverted() * XYZOfWhite(white)),
        gamma};
}

} // namespace

ColourMatrix ColourMatrix::FromRows(std::span<const double> values, size_t columns)
{
    ColourMatrix matrix;
    for (size_t i = 0; i < std::min(values.size(), 4 * columns); ++i)
        matrix.rows[i / columns][i % columns] = values[i];
    return matrix;
}

ColourMatrix ColourMatrix::Diagonal(const Vector& values)
{
    ColourMatrix matrix;
    for (size_t i = 0; i < 4; ++i)
        matrix.rows[i][i] = values[i];
    return matrix;
}

ColourMatrix ColourMatrix::operator*(const ColourMatrix& other) const
{
    ColourMatrix product;
    for (size_t row = 0; row < 4; ++row)
        for (size_t column = 0; column < 4; ++column)
            for (size_t i = 0; i < 4; ++i)
                product.rows[row][column] += rows[row][i] * other.rows[i][column];
    return product;
}

ColourMatrix::Vector ColourMatrix::operator*(const Vector& vector) const
{
    Vector product{};
    for (size_t row = 0; row < 4; ++row)
        for (size_t i = 0; i < 4; ++i)
            product[row] += rows[row][i] * vector[i];
    return product;
}

ColourMatrix ColourMatrix::Inverted() const
{
    ColourMatrix transposed, inverse;
    for (size_t i = 0; i < 16; ++i)
        transposed.rows[i % 4][i / 4] = rows[i / 4][i % 4];
    const auto square = (transposed * *this).rows;
    const auto cofactor = [&](size_t row, size_t column) {
        const size_t r1 = (row + 1) % 3, r2 = (row + 2) % 3, c1 = (column + 1) % 3, c2 = (column + 2) % 3;
        return square[r1][c1] * square[r2][c2] - square[r1][c2] * square[r2][c1];
    };
    const double determinant
        = square[0][0] * cofactor(0, 0) + square[0][1] * cofactor(0, 1) + square[0][2] * cofactor(0, 2);
    if (!std::isfinite(determinant) || determinant < 1e-12)
        return {};
    for (size_t i = 0; i < 9; ++i)
        inverse.rows[i / 3][i % 3] = cofactor(i % 3, i / 3) / determinant;
    return inverse * transposed;
}

ColourMatrix::Vector XYZOfWhite(QPointF xy)
{
    const double y = std::clamp(xy.y(), 0.01, 0.98), x = std::clamp(xy.x(), 0.01, 0.9999 - y);
    return {x / y, 1, (1 - x - y) / y};
}

QPointF XyOf(const ColourMatrix::Vector& xyz)
{
    const double sum = xyz[0] + xyz[1] + xyz[2];
    return sum > 0 ? QPointF(xyz[0], xyz[1]) / sum : WhiteD50;
}

ColourMatrix AdaptWhite(QPointF from, QPointF to)
{
    const ColourMatrix cones
        = ColourMatrix::FromRows({{0.8951, 0.2664, -0.1614, -0.7502, 1.7135, 0.0367, 0.0389, -0.0685, 1.0296}});
    const ColourMatrix::Vector before = cones * XYZOfWhite(from), after = cones * XYZOfWhite(to);
    ColourMatrix::Vector gains{};
    for (size_t i = 0; i < 3; ++i)
        gains[i] = before[i] > 0 ? std::clamp(after[i] / before[i], 0.1, 10.0) : 10;
    return cones.Inverted() * ColourMatrix::Diagonal(gains) * cones;
}

DevelopColourSpace DevelopColourSpace::Named(QStringView profileName)
{
    if (profileName == u"ZezPhoto.icm")
        return SpaceOf({0.7347, 0.2653}, {0.1596, 0.8404}, {0.0366, 0.0001}, WhiteD50, 1.8);
    if (profileName == u"ColorMatchRGB.icc")
        return SpaceOf({0.63, 0.34}, {0.295, 0.605}, {0.15, 0.075}, WhiteD50, 1.8);
    if (profileName == u"AdobeRGB1998.icc")
        return SpaceOf({0.64, 0.33}, {0.21, 0.71}, {0.15, 0.06}, WhiteD65, 2.2);
    return SpaceOf({0.64, 0.33}, {0.3, 0.6}, {0.15, 0.06}, WhiteD65, 0);
}

double DevelopColourSpace::Encode(double light) const
{
    return gamma > 0 ? std::pow(light, 1 / gamma) : EncodeSrgb(light);
}

double DevelopColourSpace::Decode(double value) const
{
    return gamma > 0 ? std::pow(value, gamma) : DecodeSrgb(value);
}

} // namespace orv
