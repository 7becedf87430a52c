#include "Common/GeoMap/MapTiles.h"
#include "Common/GeoMap/PlaceNames.h"
#include "Common/Platform/KnownFolders.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

namespace {

GeoPosition At(double latitude, double longitude)
{
    return {GeoCoordinate(latitude), GeoCoordinate(longitude)};
}

TEST(MapProjection, GoesThereAndBack)
{
    const MapPoint middle = ToMapPoint(At(0, 0));
    EXPECT_EQ(middle.x, 268435456);
    EXPECT_EQ(middle.y, 268435456);
    for (const auto& [latitude, longitude] : {std::pair(48.8584, 2.2945), {-33.8568, 151.2153}, {64.1, -21.9}}) {
        const MapPoint point = ToMapPoint(At(latitude, longitude));
        const GeoPosition back = ToGeoPosition(QPointF(point.x, point.y));
        EXPECT_NEAR(back.latitude.GetDegrees(), latitude, 1e-5);
        EXPECT_NEAR(back.longitude.GetDegrees(), longitude, 1e-5);
    }
    EXPECT_NEAR(ToGeoPosition({MapWorldSize * 1.5 + 100, 0}).longitude.GetDegrees(), 0, 1e-3); // once around
    EXPECT_LE(ToMapPoint(At(90, 180)).y, 1);
    EXPECT_EQ(ToMapPoint(At(-90, 180)).x, int(MapWorldSize) - 1);
}

// Without the network a build has no map.
class BuiltInMap : public testing::Test {
protected:
    void SetUp() override
    {
        if (!m_data)
            GTEST_SKIP() << "this build has no map";
    }
    const std::shared_ptr<const CMapData> m_data = CMapData::Get();
};

TEST_F(BuiltInMap, KnowsThePlacesOfTheWorld)
{
    struct {
        double latitude, longitude;
        const char *code, *state, *city;
    } places[] = {
        {48.85837, 2.29448, "FRA", "Île-de-France", "Paris"}, // a suburb is nearer than the middle of the city
        {-15.7998, -47.8645, "BRA", "Federal District", "Brasília"},
        {-33.8568, 151.2153, "AUS", "New South Wales", "Sydney"}, {41.9022, 12.4533, "VAT", "", "Vatican City"},
        {-16.8, -179.97, "FJI", nullptr, nullptr}, // beyond the date line
    };
    for (const auto& place : places) {
        const auto names = FindPlaceNames(*m_data, At(place.latitude, place.longitude));
        ASSERT_TRUE(names) << place.code;
        EXPECT_EQ(names->countryCode, QLatin1String(place.code));
        if (place.city) {
            EXPECT_EQ(names->city, QString::fromUtf8(place.city));
            EXPECT_EQ(names->state, QString::fromUtf8(place.state));
        }
    }
    EXPECT_FALSE(FindPlaceNames(*m_data, At(30, -40))) << "open sea";
}

// A picture was moved on the map, and its file still has the names of the old place.
TEST_F(BuiltInMap, TellsNamesOfSomewhereElse)
{
    const GeoPosition sahara = At(23.5, 2), paris = At(48.85837, 2.29448), lyon = At(45.76, 4.84),
                      outback = At(-25, 125), mountains = At(-33.73, 150.31), sea = At(30, -40);
    const PlaceNames france{.country = "France", .countryCode = "FRA", .state = "Île-de-France", .city = "Paris"};
    const PlaceNames ownWords{.country = "Frankreich", .city = "Omas Garten"};
    const struct {
        const char* what;
        PlaceNames names;
        GeoPosition position;
        bool areFar;
    } cases[] = {
        {"into the desert", france, sahara, true},
        {"to another city", france, lyon, true},
        {"out at sea", france, sea, true},
        {"where it was", france, paris, false},
        {"far away in one country", {.country = "Australia", .city = "Sydney"}, outback, true},
        {"a day trip", {.country = "Australia", .city = "Sydney", .sublocation = "Three Sisters"}, mountains, false},
        {"by the code alone", {.countryCode = "fra", .sublocation = "Camp 3"}, sahara, true},
        {"by the country alone", {.country = "FRANCE"}, sahara, true},
        {"a town in the same country that nobody knows", {.country = "France", .city = "Omas Garten"}, lyon, false},
        {"another town of the same name", {.country = "United States", .city = "Paris"}, At(33.66, -95.55), false},
        {"another language", ownWords, sahara, false},
        {"no names", {}, sahara, false},
    };
    for (const auto& one : cases)
        EXPECT_EQ(AreFarFrom(*m_data, one.names, one.position), one.areFar) << one.what;
}

// The system's list of time zones names a place and its country in each row.
TEST_F(BuiltInMap, FindsNearlyAllCountriesOfTheTimeZones)
{
    QFile zones("/usr/share/zoneinfo/zone.tab"), sources(orv::GetProgramFolder() + "/../map-sources/borders.json");
    if (!zones.open(QIODevice::ReadOnly) || !sources.open(QIODevice::ReadOnly))
        GTEST_SKIP() << "no list of time zones, or of codes";
    std::map<QString, QString> codes; // of three letters, by those of two
    for (const auto& feature : QJsonDocument::fromJson(sources.readAll()).object()["features"].toArray()) {
        const QJsonObject facts = feature.toObject()["properties"].toObject();
        codes[facts["iso1A2"].toString()] = facts["iso1A3"].toString();
    }
    const QRegularExpression row("^([A-Z]{2})\t([+-]\\d\\d)(\\d\\d)(\\d\\d)?([+-]\\d{3})(\\d\\d)(\\d\\d)?\t");
    const auto degrees = [](const QRegularExpressionMatch& match, int first) {
        const double whole = match.captured(first).toDouble();
        const double rest = match.captured(first + 1).toDouble() / 60 + match.captured(first + 2).toDouble() / 3600;
        return match.captured(first).startsWith(u'-') ? whole - rest : whole + rest;
    };
    int found = 0;
    for (const QByteArray& line : zones.readAll().split('\n'))
        if (const auto match = row.match(QString::fromUtf8(line)); match.hasMatch()) {
            const auto place = FindPlaceNames(*m_data, At(degrees(match, 2), degrees(match, 5)));
            found += place && place->countryCode == codes[match.captured(1)];
        }
    EXPECT_GE(found, 410);
}

TEST_F(BuiltInMap, TilesFitTogether)
{
    const MapLook look{Qt::blue, Qt::green, Qt::red, Qt::black, QFont("Inter", 9)};
    const QImage world = PaintMapTile(*m_data, {0, 0, 0}, look);
    EXPECT_EQ(world.pixelColor(128 + 14, 128 - 20), QColor(Qt::green)) << "Africa";
    EXPECT_EQ(world.pixelColor(128 - 30, 128 - 20), QColor(Qt::blue)) << "the Atlantic";
    // Paris by the tiles of every zoom: inland, whatever the tile.
    const MapPoint paris = ToMapPoint(At(48.80, 2.10));
    for (int zoom = 1; zoom <= MapLastZoom; ++zoom) {
        const int shift = MapLastZoom - zoom, x = paris.x >> shift, y = paris.y >> shift;
        const QImage tile = PaintMapTile(*m_data, {zoom, x / 256, y / 256}, look, 2);
        ASSERT_EQ(tile.size(), QSize(512, 512));
        EXPECT_NE(tile.pixelColor(x % 256 * 2, y % 256 * 2), QColor(Qt::blue)) << "zoom " << zoom;
    }
}

} // namespace
