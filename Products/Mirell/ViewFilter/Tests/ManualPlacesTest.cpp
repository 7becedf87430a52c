#include "Products/Mirell/ViewFilter/ManualPlaces.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>

namespace {

// The pictures by their places, as a listing shows them; those without one at the end, by name.
std::vector<int> Show(const std::vector<int>& placeOf)
{
    std::vector<int> shown(placeOf.size());
    std::iota(shown.begin(), shown.end(), 0);
    std::ranges::stable_sort(shown, {}, [&](int picture) {
        const int place = placeOf[static_cast<size_t>(picture)];
        return place > 0 ? place : std::numeric_limits<int>::max();
    });
    return shown;
}

} // namespace

TEST(ManualPlaces, WhoeverStopsTheWritingMixesOnlyWhatWasMoved)
{
    std::mt19937 random(1); // NOLINT: always the same moves
    std::vector<int> placeOf(60);
    int written = 0;
    for (int move = 0; move < 400; ++move) {
        std::vector<int> wanted = Show(placeOf);
        const size_t from = random() % wanted.size(), to = move % 3 ? random() % wanted.size() : 0;
        const int moved = wanted[from];
        wanted.erase(wanted.begin() + static_cast<std::ptrdiff_t>(from));
        const std::vector<int> others = wanted;
        wanted.insert(wanted.begin() + static_cast<std::ptrdiff_t>(to), moved);

        std::vector<int> places;
        for (const int picture : wanted)
            places.push_back(placeOf[static_cast<size_t>(picture)]);
        for (const auto& [index, place] : FindPlaceChanges(places)) {
            std::vector<int> left = Show(placeOf); // by a program that was killed here
            std::erase(left, moved);
            ASSERT_EQ(left, others) << move;
            placeOf[static_cast<size_t>(wanted[static_cast<size_t>(index)])] = place;
            ++written;
        }
        ASSERT_EQ(Show(placeOf), wanted) << move;
    }
    EXPECT_LT(written, 400 * 10) << "mostly only the moved one gets another place";
}

TEST(ManualPlaces, PutsPicturesOfOnePlaceApart) // older catalogs have some
{
    const std::vector<int> places{1, 2, 2, 3, 0};
    std::vector<int> now = places;
    for (const auto& [index, place] : FindPlaceChanges(places))
        now[static_cast<size_t>(index)] = place;
    EXPECT_TRUE(std::ranges::is_sorted(now, std::less_equal<>())) << "each stands behind the one before";
}
