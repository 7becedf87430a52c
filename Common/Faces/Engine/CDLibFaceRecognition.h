// CDLibFaceRecognition: the descriptors of a catalog's faces: adds and removes them there, and finds those that are
// alike.
//
// Any thread may use it. It needs no models.
#pragma once

#include "Common/Faces/Engine/CFaceDescriptorStore.h"

#include <shared_mutex>

class CFaceCatalog;

class CDLibFaceRecognition {
public:
    explicit CDLibFaceRecognition(const CFaceCatalog& catalog)
        : m_catalog(catalog)
    {
    }

    bool LoadDescriptors(); // those that the catalog has; damaged ones are left out. False: it can't be read

    // The id of an equal one, else of the new one. 0: the catalog refused.
    int64_t AddFaceDescriptor(const FaceDescriptor& descriptor, bool* wasThere = nullptr);
    void RemoveFaceDescriptors(const std::vector<int64_t>& ids); // those that the catalog keeps stay
    [[nodiscard]] bool IsNear(const FaceDescriptor& descriptor, int64_t id, double limit) const; // no without one

    // Without itself, the nearest first. Empty also when it was cancelled.
    [[nodiscard]] DistanceDescriptorIDVector FindSimilarFaces(
        int64_t id, double limit, const Cancelled& cancelled = {}) const;
    // Among themselves. Each list belongs to the descriptor at the same place; nothing when it was cancelled.
    [[nodiscard]] std::optional<std::vector<DistanceDescriptorIDVector>> FindSimilarFacesInSubset(
        const std::vector<int64_t>& ids, double limit, size_t wanted, const Cancelled& cancelled) const;

private:
    const CFaceCatalog& m_catalog;
    mutable std::shared_mutex m_lock; // guards the one below; held while the catalog is changed
    CFaceDescriptorStore m_store;
};
