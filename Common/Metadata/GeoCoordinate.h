// GeoCoordinate: a latitude or longitude in decimal degrees, and the text form that metadata fields have.
#pragma once

#include <QString>

class GeoCoordinate {
public:
    GeoCoordinate() = default;
    explicit GeoCoordinate(double degrees)
        : m_degrees(degrees)
    {
    }

    [[nodiscard]] double GetDegrees() const { return m_degrees; }
    [[nodiscard]] int GetSign() const { return m_degrees < 0 ? -1 : 1; }

    [[nodiscard]] QString FormatDMS() const; // 46, 57' 3.250000", without the sign
    // The first three numbers are degrees, minutes and seconds. False when there is none.
    bool ParseDMS(const QString& text, int sign = 1);

private:
    double m_degrees = 0;
};

struct GeoPosition {
    GeoCoordinate latitude, longitude;
};

struct GeoBounds {
    GeoPosition southWest, northEast;

    // Also across the date line.
    [[nodiscard]] bool Contains(const GeoPosition& position) const;
};
