// CFaceDescriptorStore: all descriptors of a catalog in memory, to find equal ones and those nearby.
//
// Without a lock: CDLibFaceRecognition has one around it.
#pragma once

#include "Common/Faces/Engine/FaceDescriptors.h"
#include "Common/Faces/FaceData.h"

#include <span>
#include <unordered_map>

class CFaceDescriptorStore {
public:
    bool Add(const FaceDescriptor& descriptor, int64_t id); // false: the id is taken or none
    bool Remove(int64_t id);
    void Clear() { *this = {}; }

    [[nodiscard]] size_t GetCount() const { return m_ids.size(); }
    [[nodiscard]] std::optional<FaceDescriptor> Get(int64_t id) const;
    [[nodiscard]] int64_t FindEqual(const FaceDescriptor& descriptor) const; // 0: none

    // Those that are at most so far from the stored one, without itself, the nearest first. False: it was cancelled.
    bool FindNear(int64_t id, double limit, DistanceDescriptorIDVector& found, const Cancelled& cancelled = {}) const;
    // The same for each of all that are stored here, in their order; at most as many as are wanted.
    bool FindNearOfAll(
        double limit, size_t wanted, std::vector<DistanceDescriptorIDVector>& found, const Cancelled& cancelled) const;

private:
    static constexpr size_t Size = std::tuple_size_v<FaceDescriptor>;

    bool FindNear(std::span<const float* const> queries, double limit, size_t wanted,
        std::span<DistanceDescriptorIDVector> found, const Cancelled& cancelled) const;
    [[nodiscard]] static int GetBucket(float value);
    [[nodiscard]] const float* Row(size_t place) const { return m_values.data() + place * Size; }

    std::vector<float> m_values; // row by row
    std::vector<int64_t> m_ids;  // of the rows
    std::unordered_map<int64_t, size_t> m_places;
    std::unordered_multimap<int, int64_t> m_buckets; // by the first value: equal ones lie in the same or the next
};
