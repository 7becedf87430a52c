#include "Common/Catalog/Folders/IDirEntry.h"
#include "Products/Mirell/GeoTag/CGeoEntityStore.h"
#include "Products/Mirell/GeoTag/CGeoTagScript.h"
#include "Products/Mirell/GeoTag/GpsPosition.h"
#include "Products/Mirell/GeoTag/MapSettings.h"

#include <random>

using namespace Qt::StringLiterals;

namespace {

GeoPosition At(double latitude, double longitude)
{
    return {GeoCoordinate(latitude), GeoCoordinate(longitude)};
}

class CTestPicture : public IDirEntry {
public:
    uint32_t GetUniqueID() const override { return m_id; }
    QString GetPath() const override { return u"/proc/self/a.jpg"_s; } // where nobody may write

private:
    const uint32_t m_id = ++s_last;
    static inline uint32_t s_last = 0;
};

std::vector<GeoEntity> MakeEntities(const std::vector<GeoPosition>& positions)
{
    std::vector<GeoEntity> entities;
    for (const GeoPosition& position : positions)
        entities.push_back({DirEntryRefCountPtr(new CTestPicture), position, ToMapPoint(position)});
    return entities;
}

// World pixels are the screen's at the last zoom.
GeoPosition Beside(int pixels)
{
    return ToGeoPosition({MapWorldSize / 2 + pixels + .5, MapWorldSize / 2});
}

TEST(GeoClusters, JoinWithinTheirRadius)
{
    const CGeoEntityStore store(MakeEntities({Beside(0), Beside(29), Beside(30), Beside(0)}), MapLastZoom);
    ASSERT_EQ(store.GetClusters().size(), 2u);
    EXPECT_EQ(store.GetClusters()[0].count, 3); // the last one, too
    EXPECT_FALSE(store.GetClusters()[0].isSamePlace);
    EXPECT_EQ(store.GetClusters()[1].count, 1);
    EXPECT_TRUE(store.GetClusters()[1].isSamePlace);
    const DirEntryRefCountPtr last = store.GetEntities()[3].entry;
    EXPECT_EQ(store.GetFiles(store.GetClusters()[0]).Find(last), 2);
    EXPECT_EQ(store.Find(last), &store.GetEntities()[3]);
}

// The grid only finds them faster: each joins the first cluster that is near enough.
TEST(GeoClusters, AreThoseOfTheSlowWay)
{
    std::mt19937 random(1);
    std::vector<GeoPosition> positions{At(90, 0), At(-90, 180), At(0, -180), At(0, 180)};
    for (int i = 0; i < 3000; ++i)
        positions.push_back(At(std::normal_distribution(48., 8.)(random), std::normal_distribution(7., 12.)(random)));
    const auto entities = MakeEntities(positions);
    for (const int zoom : {1, 4, 7}) {
        const double reach = std::exp2(MapLastZoom - zoom) * CGeoEntityStore::ClusterRadius;
        std::vector<std::pair<MapPoint, int>> slow;
        for (const GeoEntity& entity : entities) {
            const auto near = std::ranges::find_if(slow, [&](const auto& cluster) {
                return std::hypot(double(cluster.first.x) - entity.at.x, double(cluster.first.y) - entity.at.y) < reach;
            });
            near == slow.end() ? slow.emplace_back(entity.at, 1).second : ++near->second;
        }
        const CGeoEntityStore store(entities, zoom);
        ASSERT_EQ(store.GetClusters().size(), slow.size()) << "zoom " << zoom;
        for (size_t i = 0; i < slow.size(); ++i)
            ASSERT_EQ(store.GetClusters()[i].count, slow[i].second) << "zoom " << zoom;
    }
}

TEST(GpsPosition, StaysInAWriteProtectedFolderWhichIsSaid)
{
    const auto removed = RemoveGpsPosition(DirEntryRefCountPtr(new CTestPicture));
    ASSERT_FALSE(removed);
    EXPECT_EQ(removed.error().message, "The file is write-protected.");
}

TEST(GeoBoundsOf, TakesTheShortWayAcrossTheDateLine)
{
    EXPECT_FALSE(GetBoundsOf({}));
    const auto pacific = GetBoundsOf({At(-17, 178), At(-14, -171), At(-18, 179)});
    EXPECT_EQ(pacific->southWest.longitude.GetDegrees(), 178);
    EXPECT_EQ(pacific->northEast.longitude.GetDegrees(), -171);
    const auto alps = GetBoundsOf({At(46, 7), At(47, 11)});
    EXPECT_EQ(alps->southWest.longitude.GetDegrees(), 7);
    EXPECT_EQ(alps->northEast.latitude.GetDegrees(), 47);
}

TEST(MapView, ShowsAllOfItsBoundsAndKeepsThePointBelowTheWheel)
{
    CGeoTagScript script{MapViewState()};
    script.ResizeMap({600, 400});
    for (const GeoBounds& bounds :
        {GeoBounds{At(46, 7), At(47, 11)}, {At(-18, 178), At(-14, -171)}, {At(48, 2), At(48, 2)}}) {
        script.SetMapBounds(bounds);
        for (const GeoPosition& corner : {bounds.southWest, bounds.northEast})
            EXPECT_TRUE(QRectF(0, 0, 600, 400).contains(script.GetPixel(ToMapPoint(corner))));
    }
    const QPointF pointer(100, 300);
    const GeoPosition below = script.GetGeoLocation(pointer);
    script.ZoomMapOut(pointer);
    script.ZoomMapIn(pointer);
    script.ZoomMapIn(pointer);
    EXPECT_NEAR(script.GetGeoLocation(pointer).latitude.GetDegrees(), below.latitude.GetDegrees(), 1e-6);
    EXPECT_NEAR(script.GetGeoLocation(pointer).longitude.GetDegrees(), below.longitude.GetDegrees(), 1e-6);
    script.PanMapBy({0, 1e9}); // beyond the pole
    EXPECT_GE(script.GetPixel({0, 0}).y(), -.01);
}

TEST(MapServices, TakesOnlyAddressesThatItMayAsk)
{
    EXPECT_TRUE(IsTileAddress(MapServices::GetDefault().tiles));
    EXPECT_FALSE(IsTileAddress("https://tiles.example/map.png"));
    EXPECT_FALSE(IsTileAddress("file:///etc/{z}/{x}/{y}"));
    EXPECT_TRUE(IsSafeServiceAddress("https://places.example/geolookup/"));
    EXPECT_TRUE(IsSafeServiceAddress("http://127.0.0.1:8080/geolookup/"));
    EXPECT_FALSE(IsSafeServiceAddress("http://places.example/geolookup/"));
    EXPECT_FALSE(IsSafeServiceAddress("http://127.0.0.1.example/"));
}

} // namespace
