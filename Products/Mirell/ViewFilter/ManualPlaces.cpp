#include "Products/Mirell/ViewFilter/ManualPlaces.h"

#include <algorithm>
#include <cstdint>
#include <limits>

namespace {

constexpr int Room = 1 << 16; // between two neighbours
constexpr int Half = 1 << 30; // when there is no room left, all move from one half of the numbers to the other

// Of pictures that keep their places: as many as possible.
std::vector<int> FindGrowing(const std::vector<int>& places)
{
    std::vector<int> ends; // of the growing rows of each length, those with the lowest end
    std::vector<int> before(places.size(), -1);
    for (int i = 0; i < static_cast<int>(places.size()); ++i) {
        const int place = places[static_cast<size_t>(i)];
        if (place <= 0)
            continue;
        const auto end
            = std::ranges::lower_bound(ends, place, {}, [&](int index) { return places[static_cast<size_t>(index)]; });
        if (end != ends.begin())
            before[static_cast<size_t>(i)] = *std::prev(end);
        end == ends.end() ? ends.push_back(i) : static_cast<void>(*end = i);
    }
    std::vector<int> growing;
    for (int i = ends.empty() ? -1 : ends.back(); i >= 0; i = before[static_cast<size_t>(i)])
        growing.push_back(i);
    std::ranges::reverse(growing);
    return growing;
}

// In either direction, those that aren't reached stand behind or before the others as they did.
std::vector<PlaceChange> MoveAll(const std::vector<int>& places)
{
    const int highest = places.empty() ? 0 : std::ranges::max(places);
    const bool goesUp = highest > 0 && highest <= Half;
    const int count = static_cast<int>(places.size()), step = std::clamp(Half / (2 * count + 2), 1, Room);
    const int first = (goesUp ? Half : 0) + (Half - count * step) / 2; // in the middle, with room on both sides
    std::vector<PlaceChange> changes;
    for (int i = 0; i < count; ++i)
        changes.push_back({i, first + i * step});
    if (goesUp)
        std::ranges::reverse(changes);
    return changes;
}

} // namespace

std::vector<PlaceChange> FindPlaceChanges(const std::vector<int>& places)
{
    std::vector<int> kept = FindGrowing(places);
    if (kept.empty())
        return MoveAll(places);
    const auto placeOf = [&](int index) { return places[static_cast<size_t>(index)]; };
    const int count = static_cast<int>(places.size());
    std::vector<PlaceChange> changes;
    int next = 0, low = placeOf(kept.front()) > Half ? Half : 0;
    kept.push_back(count);
    for (const int end : kept) {
        const int high = end < count ? placeOf(end) : low <= Half ? Half + 1 : std::numeric_limits<int>::max();
        const int moved = end - next, step = std::min(Room, (high - low) / (moved + 1));
        if (moved > 0 && step == 0)
            return MoveAll(places);
        const int first = next == 0 ? high - moved * step : low + step; // beside a neighbour: room stays at both ends
        for (int i = 0; i < moved; ++i)
            changes.push_back({next + i, first + i * step});
        next = end + 1;
        low = high;
    }
    return changes;
}
