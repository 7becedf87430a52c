#include "Common/Faces/Engine/CFaceDescriptorStore.h"

#include "Common/Faces/Engine/DescriptorDistances.h"
#include "Common/Threads/Parallel.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace {

constexpr size_t RowsAtOnce = 256; // stay in the processor's cache for a band of queries

// Small lists, however many are near: only the nearest are kept.
void KeepNearest(DistanceDescriptorIDVector& found, size_t wanted)
{
    if (found.size() > wanted) {
        std::ranges::nth_element(
            found, found.begin() + static_cast<std::ptrdiff_t>(wanted), {}, &SimilarDescriptor::distance);
        found.resize(wanted);
    }
}

} // namespace

int CFaceDescriptorStore::GetBucket(float value)
{
    return static_cast<int>(std::floor(value / SameValue));
}

bool CFaceDescriptorStore::Add(const FaceDescriptor& descriptor, int64_t id)
{
    if (id <= 0 || !m_places.try_emplace(id, m_ids.size()).second)
        return false;
    m_ids.push_back(id);
    m_values.insert(m_values.end(), descriptor.begin(), descriptor.end());
    m_buckets.emplace(GetBucket(descriptor[0]), id);
    return true;
}

bool CFaceDescriptorStore::Remove(int64_t id)
{
    const auto found = m_places.find(id);
    if (found == m_places.end())
        return false;
    const size_t place = found->second;
    const auto [first, last] = m_buckets.equal_range(GetBucket(*Row(place)));
    m_buckets.erase(std::find_if(first, last, [id](const auto& entry) { return entry.second == id; }));
    m_places.erase(found);
    if (place + 1 < m_ids.size()) { // the last one takes its row
        m_ids[place] = m_ids.back();
        m_places[m_ids[place]] = place;
        std::copy_n(Row(m_ids.size() - 1), Size, m_values.begin() + static_cast<std::ptrdiff_t>(place * Size));
    }
    m_ids.pop_back();
    m_values.resize(m_ids.size() * Size);
    return true;
}

std::optional<FaceDescriptor> CFaceDescriptorStore::Get(int64_t id) const
{
    const auto found = m_places.find(id);
    if (found == m_places.end())
        return {};
    FaceDescriptor descriptor;
    std::copy_n(Row(found->second), Size, descriptor.begin());
    return descriptor;
}

int64_t CFaceDescriptorStore::FindEqual(const FaceDescriptor& descriptor) const
{
    const int bucket = GetBucket(descriptor[0]);
    for (int near = bucket - 1; near <= bucket + 1; ++near) {
        const auto [first, last] = m_buckets.equal_range(near);
        for (auto entry = first; entry != last; ++entry)
            if (IsSameDescriptor(*Get(entry->second), descriptor))
                return entry->second;
    }
    return 0;
}

bool CFaceDescriptorStore::FindNear(std::span<const float* const> queries, double limit, size_t wanted,
    std::span<DistanceDescriptorIDVector> found, const Cancelled& cancelled) const
{
    const auto squared = static_cast<float>(limit * limit);
    std::array<std::array<float, RowsAtOnce>, QueriesAtOnce> distances;
    float* const to[]{distances[0].data(), distances[1].data(), distances[2].data(), distances[3].data()};
    for (size_t start = 0; start < m_ids.size(); start += RowsAtOnce) {
        if (IsCancelled(cancelled))
            return false;
        const size_t count = std::min(RowsAtOnce, m_ids.size() - start);
        for (size_t first = 0; first < queries.size(); first += QueriesAtOnce) {
            const auto query = [&](size_t i) { return queries[std::min(first + i, queries.size() - 1)]; };
            const float* const four[]{query(0), query(1), query(2), query(3)};
            MeasureDescriptors(four, Row(start), count, to);
            for (size_t i = 0; i < QueriesAtOnce && first + i < queries.size(); ++i) {
                DistanceDescriptorIDVector& near = found[first + i];
                for (size_t row = 0; row < count; ++row)
                    if (distances[i][row] <= squared && Row(start + row) != four[i])
                        near.push_back({distances[i][row], m_ids[start + row]});
                if (near.size() / 4 > wanted)
                    KeepNearest(near, wanted);
            }
        }
    }
    for (DistanceDescriptorIDVector& near : found) {
        KeepNearest(near, wanted);
        for (SimilarDescriptor& one : near)
            one.distance = std::sqrt(one.distance);
        std::ranges::sort(
            near, {}, [](const SimilarDescriptor& one) { return std::pair(one.distance, one.descriptorID); });
    }
    return true;
}

bool CFaceDescriptorStore::FindNear(
    int64_t id, double limit, DistanceDescriptorIDVector& found, const Cancelled& cancelled) const
{
    found.clear();
    const auto place = m_places.find(id);
    if (place == m_places.end())
        return true;
    const float* const query[]{Row(place->second)};
    return FindNear(query, limit, m_ids.size(), {&found, 1}, cancelled);
}

bool CFaceDescriptorStore::FindNearOfAll(
    double limit, size_t wanted, std::vector<DistanceDescriptorIDVector>& found, const Cancelled& cancelled) const
{
    found.assign(m_ids.size(), {});
    std::atomic<bool> isStopped = false;
    const auto search = [&](int first, int end) {
        constexpr int BandSize = 64;
        for (int band = first; band < end && !isStopped; band += BandSize) {
            std::vector<const float*> queries;
            for (int i = band; i < std::min(end, band + BandSize); ++i)
                queries.push_back(Row(static_cast<size_t>(i)));
            const std::span results(found.data() + band, queries.size());
            if (!FindNear(queries, limit, wanted, results, cancelled))
                isStopped = true;
        }
    };
    return orv::ParallelRows(static_cast<int>(m_ids.size()), 64, search) && !isStopped;
}
