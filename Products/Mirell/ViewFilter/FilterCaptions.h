// The sentence that names what a window shows: "Summer in the mountains", "2 keywords: Lake and Snow".
#pragma once

#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"
#include "Products/Mirell/ViewFilter/CHistoryItem.h"
#include "Products/Mirell/ViewFilter/FileTypeFilter.h"

namespace orv {
class COptions;
}

[[nodiscard]] QString DescribeFilter(const CHistoryItem& state, orv::COptions& options);
[[nodiscard]] QString DescribeEmptyList(const CHistoryItem& state, orv::COptions& options); // why nothing is shown

// One of the things that a window is narrowed to.
struct FilterPart {
    QString text;
    ViewFilterMode of; // the selection that it belongs to
    int kind = 0;      // the text for several like it: "keywords"
    bool counts = true;
    CatalogTreeItem item = {}; // of the catalog; folders, dates and texts have none
    CHistoryItem without;      // what the window would show
    CHistoryItem alone;        // the same with none of the others of its kind
};
// Folders are among them only where they are one condition of several.
[[nodiscard]] std::vector<FilterPart> SplitFilter(const CHistoryItem& state, orv::COptions& options);
// "All 3 keywords", where `part` is one of them.
[[nodiscard]] QString DescribeSeveral(const FilterPart& part, int count, orv::COptions& options);

// As the person has chosen, else as is usual in the language.
[[nodiscard]] bool Uses24Hours(orv::COptions& options);
// One range of dates as short as it can be said: "2024", "March 2024", "5 March 2024".
[[nodiscard]] QString DescribeDateRange(const CalendarDateRange& range, bool uses24Hours);

[[nodiscard]] QString DescribeViewBy(ViewBy viewBy); // "Rating 3"; empty when everything is shown
