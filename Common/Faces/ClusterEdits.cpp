#include "Common/Faces/ClusterEdits.h"

#include <algorithm>

namespace {

void RemoveEmptyGroups(FaceClusters& clusters)
{
    if (!clusters.empty())
        clusters.erase(std::remove_if(clusters.begin() + 1, clusters.end(),
                           [](const FaceCluster& group) { return group.empty(); }),
            clusters.end());
}

} // namespace

void RemoveDescriptors(FaceClusters& clusters, const CDBIDSet& descriptorIDs)
{
    for (FaceCluster& group : clusters)
        std::erase_if(group, [&](const CClusterItem& item) { return descriptorIDs.contains(item.descriptorID); });
    RemoveEmptyGroups(clusters);
}

void RemoveFaces(FaceClusters& clusters, const std::function<bool(const CDBFaceRelatedInfo&)>& goes)
{
    for (FaceCluster& group : clusters) {
        for (CClusterItem& item : group)
            std::erase_if(item.faces, goes);
        std::erase_if(group, [](const CClusterItem& item) { return item.faces.empty(); });
    }
    RemoveEmptyGroups(clusters);
}

void AddDescriptorFaces(FaceClusters& clusters, const CDBFacesByDescriptor& faces)
{
    CDBFacesByDescriptor left = faces;
    for (FaceCluster& group : clusters)
        for (CClusterItem& item : group) {
            const auto more = left.find(item.descriptorID);
            if (more == left.end())
                continue;
            for (const CDBFaceRelatedInfo& face : more->second)
                if (const auto known = std::ranges::find(item.faces, face.faceID, &CDBFaceRelatedInfo::faceID);
                    known != item.faces.end())
                    *known = face; // its picture may have moved
                else
                    item.faces.push_back(face);
            left.erase(more);
        }
    if (clusters.empty())
        clusters.emplace_back();
    for (auto& [descriptorID, of] : left)
        if (!of.empty())
            clusters[0].push_back({descriptorID, std::move(of)});
}
