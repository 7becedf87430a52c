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

} // namespace orv
