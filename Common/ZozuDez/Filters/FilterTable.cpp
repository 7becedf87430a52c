#include "Common/ZozuDez/Filters/FilterTable.h"

#include <vector>

namespace orv {

std::span<const FilterEntry> GetFilterTable()
{
    static const std::vector<FilterEntry> s_filters{
        // One line for each: {u"EXPOSURE", CreateExposureSheet},
    };
    return s_filters;
}

std::span<const FilterMenuItem> GetFilterMenu()
{
    static const std::vector<FilterMenuItem> s_menu{
        // One line for each, with its group, kind, icon and name.
    };
    return s_menu;
}

} // namespace orv
