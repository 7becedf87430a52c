#include "Products/Mirell/GeoTag/CGeoEntityStore.h"

#include "Common/Catalog/Folders/IDirEntry.h"

#include <algorithm>
#include <bit>
#include <cmath>

CGeoEntityStore::CGeoEntityStore(std::vector<GeoEntity> entities, int zoom)
    : m_zoom(zoom)
    , m_entities(std::move(entities))
{
    m_byEntry.reserve(m_entities.size());
    for (size_t i = 0; i < m_entities.size(); ++i)
        m_byEntry.emplace_back(m_entities[i].entry->GetUniqueID(), static_cast<int>(i));
    std::ranges::sort(m_byEntry);
    MakeClusters();
}

// Each joins the first cluster that is near enough, else it begins one. A cluster never moves, so those near a place
// are found by the squares of a grid that is as wide as they reach. Squares share the places of a table: whatever else
// stands there is too far away.
void CGeoEntityStore::MakeClusters()
{
    const int64_t reach = static_cast<int64_t>(ClusterRadius) << (MapLastZoom - m_zoom);
    std::vector<int> first(std::bit_ceil(2 * m_entities.size() + 1), -1), next; // cluster of a square, and after one
    const auto firstOf = [&first](int64_t column, int64_t row) -> int& {
        const auto square = static_cast<uint64_t>(column + 1) << 32 | static_cast<uint64_t>(row + 1);
        return first[square * 0x9E3779B97F4A7C15 >> 32 & (first.size() - 1)];
    };
    m_clusterOf.reserve(m_entities.size());
    for (const GeoEntity& entity : m_entities) {
        const int64_t column = entity.at.x / reach, row = entity.at.y / reach;
        int nearest = -1;
        for (int64_t y = row - 1; y <= row + 1; ++y)
            for (int64_t x = column - 1; x <= column + 1; ++x)
                for (int cluster = firstOf(x, y); cluster >= 0; cluster = next[static_cast<size_t>(cluster)]) {
                    const MapPoint at = m_clusters[static_cast<size_t>(cluster)].at;
                    const int64_t dx = at.x - entity.at.x, dy = at.y - entity.at.y;
                    if (dx * dx + dy * dy < reach * reach && (nearest < 0 || cluster < nearest))
                        nearest = cluster;
                }
        if (nearest < 0) {
            nearest = static_cast<int>(m_clusters.size());
            m_clusters.push_back({entity.position, entity.at, 0, 0, true, false});
            next.push_back(std::exchange(firstOf(column, row), nearest));
        }
        GeoCluster& cluster = m_clusters[static_cast<size_t>(nearest)];
        ++cluster.count;
        cluster.hasMoved |= entity.isMoved;
        cluster.isSamePlace &= entity.position.latitude.GetDegrees() == cluster.position.latitude.GetDegrees()
            && entity.position.longitude.GetDegrees() == cluster.position.longitude.GetDegrees();
        m_clusterOf.push_back(nearest);
    }
    int place = 0;
    for (size_t i = 0; i < m_clusters.size(); ++i) {
        next[i] = m_clusters[i].first = place;
        place += m_clusters[i].count;
    }
    m_members.resize(m_entities.size());
    for (size_t i = 0; i < m_clusterOf.size(); ++i)
        m_members[static_cast<size_t>(next[static_cast<size_t>(m_clusterOf[i])]++)] = static_cast<int>(i);
}

void CGeoEntityStore::MarkSelected(const CDirRefTable& selection)
{
    for (const DirEntryRefCountPtr& entry : selection)
        if (const int cluster = FindCluster(entry); cluster >= 0)
            m_clusters[static_cast<size_t>(cluster)].isSelected = true;
}

int CGeoEntityStore::FindIndex(const DirEntryRefCountPtr& entry) const
{
    const uint32_t id = entry ? entry->GetUniqueID() : 0;
    const auto found = std::ranges::lower_bound(m_byEntry, id, {}, &std::pair<uint32_t, int>::first);
    return entry && found != m_byEntry.end() && found->first == id ? found->second : -1;
}

const GeoEntity* CGeoEntityStore::Find(const DirEntryRefCountPtr& entry) const
{
    const int index = FindIndex(entry);
    return index < 0 ? nullptr : &m_entities[static_cast<size_t>(index)];
}

int CGeoEntityStore::FindCluster(const DirEntryRefCountPtr& entry) const
{
    const int index = FindIndex(entry);
    return index < 0 ? -1 : m_clusterOf[static_cast<size_t>(index)];
}

CDirRefTable CGeoEntityStore::GetFiles(const GeoCluster& cluster) const
{
    CDirRefTable files;
    for (int i = 0; i < cluster.count; ++i)
        files.Add(GetMember(cluster, i).entry);
    return files;
}

std::optional<GeoBounds> GetBoundsOf(const std::vector<GeoPosition>& positions)
{
    if (positions.empty())
        return {};
    std::vector<double> longitudes;
    longitudes.reserve(positions.size());
    double south = 90, north = -90;
    for (const GeoPosition& position : positions) {
        south = std::min(south, position.latitude.GetDegrees());
        north = std::max(north, position.latitude.GetDegrees());
        longitudes.push_back(position.longitude.GetDegrees());
    }
    // All but the widest stretch without a picture.
    std::ranges::sort(longitudes);
    double west = longitudes.front(), east = longitudes.back(), widest = west + 360 - east;
    for (size_t i = 1; i < longitudes.size(); ++i)
        if (const double gap = longitudes[i] - longitudes[i - 1]; gap > widest) {
            widest = gap;
            west = longitudes[i];
            east = longitudes[i - 1];
        }
    const auto at = [](double latitude, double longitude) {
        return GeoPosition{GeoCoordinate(latitude), GeoCoordinate(longitude)};
    };
    return GeoBounds{at(south, west), at(north, east)};
}
