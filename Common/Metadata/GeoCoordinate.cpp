#include "Common/Metadata/GeoCoordinate.h"

#include <cmath>

QString GeoCoordinate::FormatDMS() const
{
    const double value = std::abs(m_degrees);
    // Counted in the last digit that is written, so that 60 seconds never appear.
    const auto parts = static_cast<int64_t>(std::llround(value * 3600e6));
    return QString::asprintf("%d, %d' %0.6f\"", static_cast<int>(parts / 3'600'000'000),
        static_cast<int>(parts / 60'000'000 % 60), static_cast<double>(parts % 60'000'000) / 1e6);
}

bool GeoCoordinate::ParseDMS(const QString& text, int sign)
{
    const auto isPart = [](QChar c) { return (c >= u'0' && c <= u'9') || c == u'.'; };
    double parts[3] = {};
    int count = 0;
    const QStringView all(text);
    for (qsizetype first = 0, end = 0; count < 3; first = end, ++count) {
        while (first < all.size() && !isPart(all[first]))
            ++first;
        if (first == all.size())
            break;
        for (end = first; end < all.size() && isPart(all[end]);)
            ++end;
        parts[count] = all.sliced(first, end - first).toDouble();
    }
    if (!count)
        return false;
    m_degrees = (parts[0] + parts[1] / 60 + parts[2] / 3600) * (sign < 0 ? -1 : 1);
    return true;
}

bool GeoBounds::Contains(const GeoPosition& position) const
{
    const double latitude = position.latitude.GetDegrees(), longitude = position.longitude.GetDegrees();
    const double west = southWest.longitude.GetDegrees(), east = northEast.longitude.GetDegrees();
    const bool isBetween = west <= east ? longitude > west && longitude < east : longitude > west || longitude < east;
    return latitude > southWest.latitude.GetDegrees() && latitude < northEast.latitude.GetDegrees() && isBetween;
}
