// ColourMatrix: up to four rows and columns of numbers, and the colour spaces that developing renders into.
#pragma once

#include <QPointF>
#include <QStringView>

#include <array>
#include <span>

namespace orv {

struct ColourMatrix {
    using Vector = std::array<double, 4>; // what isn't used is 0

    std::array<Vector, 4> rows{}; // likewise

    [[nodiscard]] static ColourMatrix FromRows(std::span<const double> values, size_t columns = 3);
    [[nodiscard]] static ColourMatrix Diagonal(const Vector& values);

    [[nodiscard]] ColourMatrix operator*(const ColourMatrix& other) const;
    [[nodiscard]] Vector operator*(const Vector& vector) const;
    // Of a matrix with three columns; with four rows, the best there is. All 0 when there is none.
    [[nodiscard]] ColourMatrix Inverted() const;
    bool operator==(const ColourMatrix&) const = default;
};

constexpr QPointF WhiteD50{0.3457, 0.3585}, WhiteD65{0.3127, 0.3290};

[[nodiscard]] ColourMatrix::Vector XYZOfWhite(QPointF xy);
[[nodiscard]] QPointF XyOf(const ColourMatrix::Vector& xyz);
[[nodiscard]] ColourMatrix AdaptWhite(QPointF from, QPointF to); // Bradford

struct DevelopColourSpace {
    ColourMatrix toXYZ; // under D50
    double gamma;       // 0: the curve of sRGB

    [[nodiscard]] static DevelopColourSpace Named(QStringView profileName); // sRGB for any other name
    [[nodiscard]] double Encode(double light) const;
    [[nodiscard]] double Decode(double value) const;
};

} // namespace orv
