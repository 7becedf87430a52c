#include "Common/GeoMap/PlaceNames.h"

#include <QRectF>

#include <cmath>
#include <map>

namespace {

constexpr double s_farthestCityKm = 50, s_farthestPartKm = 1;
constexpr double s_farthestTripKm = 100; // from the city whose name a picture has

// How often a line to the right crosses this outline.
int CountCrossings(const CMapData& data, const MapLine& line, MapPoint at)
{
    const auto points = data.GetPoints(line);
    const auto boxes = data.GetBoxes(line);
    int crossings = 0;
    for (size_t box = 0; box < boxes.size(); ++box) {
        if (boxes[box].top > at.y || boxes[box].bottom < at.y || boxes[box].right < at.x)
            continue;
        const size_t first = box * MapLine::PointsInBox,
                     end = std::min<size_t>(first + MapLine::PointsInBox, points.size() - 1);
        for (size_t i = first; i < end; ++i) {
            const MapPoint a = points[i], b = points[i + 1];
            if ((a.y > at.y) != (b.y > at.y)
                && at.x < a.x + (static_cast<double>(at.y) - a.y) * (static_cast<double>(b.x) - a.x) / (b.y - a.y))
                ++crossings;
        }
    }
    return crossings;
}

int FindCountry(const CMapData& data, MapPoint at)
{
    const MapBox here{at.x, at.y, at.x, at.y};
    std::map<uint32_t, int> crossings; // a country has many outlines, also of what it surrounds
    for (const MapLine& area : data.GetCountryAreas())
        if (area.box.Touches(here))
            crossings[area.owner] += CountCrossings(data, area, at);
    for (const auto& [country, count] : crossings)
        if (count % 2 != 0)
            return static_cast<int>(country);
    return -1;
}

// So far a city reaches, as people speak of it.
double GetReachKm(const MapPlace& place)
{
    return std::max(1., std::sqrt(place.population) / 200);
}

} // namespace

std::optional<PlaceNames> FindPlaceNames(const CMapData& data, const GeoPosition& position)
{
    const MapPoint at = ToMapPoint(position);
    const int country = FindCountry(data, at);
    if (country < 0)
        return {};

    const double kmPerPixel = KilometresPerWorldPixel(position.latitude.GetDegrees());
    const double reach = s_farthestCityKm / kmPerPixel;
    const MapPlace *city = nullptr, *part = nullptr;
    bool isInCity = false;
    double leastRatio = 0, leastToPart = s_farthestPartKm;
    data.ForEachPlace({at.x - reach, at.y - reach, 2 * reach, 2 * reach}, [&](const MapPlace& place) {
        if (place.country != country || place.kind == MapPlace::Former)
            return true;
        const double dx = std::remainder(static_cast<double>(place.at.x) - at.x, MapWorldSize);
        const double distance = std::hypot(dx, static_cast<double>(place.at.y) - at.y) * kmPerPixel;
        if (place.kind == MapPlace::PartOfCity) {
            if (distance <= leastToPart) {
                leastToPart = distance;
                part = &place;
            }
            return true;
        }
        // The largest that reaches as far as here; when none does, the one that nearly does.
        const double ratio = distance / GetReachKm(place);
        const bool isBetter = ratio <= 1 ? !isInCity || place.population > city->population
                                         : !isInCity && distance <= s_farthestCityKm && (!city || ratio < leastRatio);
        if (isBetter) {
            city = &place;
            leastRatio = ratio;
            isInCity = ratio <= 1;
        }
        return true;
    });
    const MapCountry& found = data.GetCountry(country);
    PlaceNames names{.country = data.GetText(found.name),
        .countryCode = QString::fromLatin1(found.code, static_cast<qsizetype>(strnlen(found.code, sizeof found.code)))};
    if (city) {
        names.state = data.GetStateName(city->state);
        names.city = data.GetText(city->name);
    }
    if (part)
        names.sublocation = data.GetText(part->name);
    return names;
}

bool AreFarFrom(const CMapData& data, const PlaceNames& names, const GeoPosition& position)
{
    const MapPoint at = ToMapPoint(position);
    const auto countries = data.GetCountries();
    const auto isNamed = [&](const MapCountry& country) {
        return names.countryCode.isEmpty() ? data.GetText(country.name).compare(names.country, Qt::CaseInsensitive) == 0
                                           : QLatin1String(country.code, strnlen(country.code, sizeof country.code))
                                                 .compare(names.countryCode, Qt::CaseInsensitive)
                == 0;
    };
    const auto named = std::ranges::find_if(countries, isNamed);
    const int country = named == countries.end() || (names.country.isEmpty() && names.countryCode.isEmpty())
        ? -1
        : static_cast<int>(named - countries.begin());

    // There are several towns called Paris.
    if (const uint32_t name = data.FindText(names.city)) {
        const double kmPerPixel = KilometresPerWorldPixel(position.latitude.GetDegrees());
        bool isKnown = false, isNear = false;
        data.ForEachPlace({0, 0, MapWorldSize - 1, MapWorldSize - 1}, [&](const MapPlace& place) {
            if (place.name != name || (country >= 0 && place.country != country))
                return true;
            const double dx = std::remainder(static_cast<double>(place.at.x) - at.x, MapWorldSize);
            isKnown = true;
            isNear |= std::hypot(dx, static_cast<double>(place.at.y) - at.y) * kmPerPixel <= s_farthestTripKm;
            return true;
        });
        if (isKnown)
            return !isNear;
    }
    const int here = FindCountry(data, at);
    return country >= 0 && here >= 0 && country != here;
}
