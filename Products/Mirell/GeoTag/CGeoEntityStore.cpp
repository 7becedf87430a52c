#include "Products/Mirell/GeoTag/CGeoEntityStore.h"

#include "Common/Catalog/Folders/IDirEntry.h"

#include <algorithm>
#include <cmath>

CGeoEntityStore::CGeoEntityStore(std::vector<GeoEntity> entities, int zoom)
    : m_zoom(zoom)
    , m_entities(std::move(entities))
{
    m_byEntry.reserve(m_entities.size());
    for (size_t i = 0; i < m_entities.size(); ++i)
        m_byEntry.emplace(m_entities[i].entry->GetUniqueID(), static_cast<int>(i));
    MakeClusters();
}

// Each joins the first cluster that is near enough, else it begins one. A cluster never moves, so those near a place
// are found by the squares of a grid that is as wide as they reach.
void CGeoEntityStore::MakeClusters()
{
    const int64_t reach = static_cast<int64_t>(ClusterRadius) << (MapLastZoom - m_zoom);
    std::unordered_map<uint64_t, std::vector<int>> squares;
    const auto squareOf = [](int64_t column, int64_t row) {
        return static_cast<uint64_t>(column + 1) << 32 | static_cast<uint64_t>(row + 1);
    };
    m_clusterOf.reserve(m_entities.size());
    for (const GeoEntity& entity : m_entities) {
        const int64_t column = entity.at.x / reach, row = entity.at.y / reach;
        int nearest = -1;
        for (int64_t y = row - 1; y <= row + 1; ++y)
            for (int64_t x = column - 1; x <= column + 1; ++x)
                if (const auto square = squares.find(squareOf(x, y)); square != squares.end())
                    for (const int cluster : square->second) {
                        const MapPoint at = m_clusters[static_cast<size_t>(cluster)].at;
                        const int64_t dx = at.x - entity.at.x, dy = at.y - entity.at.y;
                        if (dx * dx + dy * dy < reach * reach && (nearest < 0 || cluster < nearest))
                            nearest = cluster;
                    }
        if (nearest < 0) {
            nearest = static_cast<int>(m_clusters.size());
            m_clusters.push_back({entity.position, entity.at, 0, 0, true, false});
            squares[squareOf(column, row)].push_back(nearest);
        }
        GeoCluster& cluster = m_clusters[static_cast<size_t>(nearest)];
        ++cluster.count;
        cluster.hasMoved |= entity.isMoved;
        cluster.isSamePlace &= entity.position.latitude.GetDegrees() == cluster.position.latitude.GetDegrees()
            && entity.position.longitude.GetDegrees() == cluster.position.longitude.GetDegrees();
        m_clusterOf.push_back(nearest);
    }
    int first = 0;
    std::vector<int> next;
    next.reserve(m_clusters.size());
    for (GeoCluster& cluster : m_clusters) {
        next.push_back(cluster.first = first);
        first += cluster.count;
    }
    m_members.resize(m_entities.size());
    for (size_t i = 0; i < m_clusterOf.size(); ++i)
        m_members[static_cast<size_t>(next[static_cast<size_t>(m_clusterOf[i])]++)] = static_cast<int>(i);
}

void CGeoEntityStore::MarkSelected(const CDirRefTable& selection)
{
    for (const DirEntryRefCountPtr& entry : selection)
        if (const auto found = m_byEntry.find(entry->GetUniqueID()); found != m_byEntry.end())
            m_clusters[static_cast<size_t>(m_clusterOf[static_cast<size_t>(found->second)])].isSelected = true;
}

const GeoEntity* CGeoEntityStore::Find(const DirEntryRefCountPtr& entry) const
{
    const auto found = m_byEntry.find(entry->GetUniqueID());
    return found == m_byEntry.end() ? nullptr : &m_entities[static_cast<size_t>(found->second)];
}

int CGeoEntityStore::FindCluster(const DirEntryRefCountPtr& entry) const
{
    const auto found = entry ? m_byEntry.find(entry->GetUniqueID()) : m_byEntry.end();
    return found == m_byEntry.end() ? -1 : m_clusterOf[static_cast<size_t>(found->second)];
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
