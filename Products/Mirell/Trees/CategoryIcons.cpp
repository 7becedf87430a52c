#include "Products/Mirell/Trees/CategoryIcons.h"

#include "Common/Utils/ResourceLibrary.h"

#include <algorithm>

using orv::TextId;

namespace {

// The first four are those of the trees that a new catalog has.
constexpr CategoryIcon s_icons[] = {
    {18213, "journal-album", TextId(124071, "Album")},
    {18214, "people", TextId(124072, "People")},
    {18215, "geo-alt", TextId(124073, "Place")},
    {18216, "folder", TextId(124074, "Folder")},
    {18217, "heart", TextId(124075, "Heart")},
    {18218, "star", TextId(124076, "Star")},
    {18219, "house", TextId(124077, "House")},
    {18220, "briefcase", TextId(124078, "Briefcase")},
    {18221, "airplane", TextId(124079, "Aeroplane")},
    {18222, "sun", TextId(124080, "Sun")},
    {18223, "snow", TextId(124081, "Snowflake")},
    {18224, "moon-stars", TextId(124082, "Moon")},
    {18225, "tree", TextId(124083, "Tree")},
    {18226, "flower1", TextId(124084, "Flower")},
    {18227, "bug", TextId(124085, "Beetle")},
    {18228, "water", TextId(124086, "Water")},
    {18229, "building", TextId(124087, "Building")},
    {18230, "car-front", TextId(124088, "Car")},
    {18231, "bicycle", TextId(124089, "Bicycle")},
    {18232, "trophy", TextId(124090, "Cup")},
    {18233, "balloon", TextId(124091, "Balloon")},
    {18234, "music-note-beamed", TextId(124092, "Music")},
    {18235, "palette", TextId(124093, "Palette")},
    {18236, "cup-hot", TextId(124094, "Coffee")},
};
constexpr const CategoryIcon& s_plain = s_icons[3];

} // namespace

std::span<const CategoryIcon> GetCategoryIcons()
{
    return s_icons;
}

const CategoryIcon& FindCategoryIcon(int id)
{
    const auto* const icon = std::ranges::find(s_icons, id, &CategoryIcon::id);
    return icon == std::end(s_icons) ? s_plain : *icon;
}
