// The sentence that names what a window shows: "Summer in the mountains", "2 keywords: Lake and Snow".
#pragma once

#include "Products/Mirell/ViewFilter/CHistoryItem.h"
#include "Products/Mirell/ViewFilter/FileTypeFilter.h"

namespace orv {
class COptions;
}

[[nodiscard]] QString DescribeFilter(const CHistoryItem& state, orv::COptions& options);

// One of the things that a window is narrowed to, and what it would show without it. Folders aren't among them.
struct FilterPart {
    QString text;
    CHistoryItem without;
};
[[nodiscard]] std::vector<FilterPart> SplitFilter(const CHistoryItem& state, orv::COptions& options);

// As the person has chosen, else as is usual in the language.
[[nodiscard]] bool Uses24Hours(orv::COptions& options);
// One range of dates as short as it can be said: "2024", "March 2024", "5 March 2024".
[[nodiscard]] QString DescribeDateRange(const CalendarDateRange& range, bool uses24Hours);

[[nodiscard]] QString DescribeViewBy(ViewBy viewBy); // "Rating 3"; empty when everything is shown
