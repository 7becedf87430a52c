// CGeoEntityStore: the pictures that stand on the map, and the clusters that their markers form at one zoom.
//
// A worker makes it; from then on it doesn't change, and any thread may read it. What people have moved and not saved
// yet is already in its new place.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/GeoMap/MapProjection.h"

struct GeoEntity {
    DirEntryRefCountPtr entry;
    GeoPosition position;
    MapPoint at;
    bool isMoved = false; // its file has another place, or none
};

// One marker for pictures that stand close together. It stands where the first of them does.
struct GeoCluster {
    GeoPosition position;
    MapPoint at;
    int first, count; // of the members
    bool isSamePlace; // all stand exactly there
    bool hasMoved;
    bool isSelected = false; // one of them
};

class CGeoEntityStore {
public:
    static constexpr int ClusterRadius = 30; // in pixels: nearer ones join

    CGeoEntityStore(std::vector<GeoEntity> entities, int zoom);
    void MarkSelected(const CDirRefTable& selection); // before it is handed on

    [[nodiscard]] const std::vector<GeoEntity>& GetEntities() const { return m_entities; }
    [[nodiscard]] const GeoEntity* Find(const DirEntryRefCountPtr& entry) const; // null when it isn't there
    [[nodiscard]] int FindCluster(const DirEntryRefCountPtr& entry) const;       // -1

    [[nodiscard]] int GetZoom() const { return m_zoom; }
    [[nodiscard]] const std::vector<GeoCluster>& GetClusters() const { return m_clusters; }
    [[nodiscard]] const GeoEntity& GetMember(const GeoCluster& cluster, int index) const
    {
        return m_entities[static_cast<size_t>(m_members[static_cast<size_t>(cluster.first + index)])];
    }
    [[nodiscard]] CDirRefTable GetFiles(const GeoCluster& cluster) const;

private:
    void MakeClusters();
    [[nodiscard]] int FindIndex(const DirEntryRefCountPtr& entry) const;

    int m_zoom;
    std::vector<GeoEntity> m_entities;
    std::vector<std::pair<uint32_t, int>> m_byEntry; // unique ids, ascending, and where they stand above
    std::vector<GeoCluster> m_clusters;
    std::vector<int> m_members;   // cluster by cluster
    std::vector<int> m_clusterOf; // of each entity
};

// The smallest part of the world that holds all of them, on whichever side of the date line; nothing without any.
[[nodiscard]] std::optional<GeoBounds> GetBoundsOf(const std::vector<GeoPosition>& positions);
