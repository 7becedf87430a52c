// What has to be asked, of the disk or of the catalog, to show what people selected.
#pragma once

#include "Products/Mirell/ViewFilter/CHistoryItem.h"

namespace orv {
class COptions;
}

[[nodiscard]] CBrowseParam MakeBrowseParam(const CHistoryItem& shown, const ListingSort& sort, orv::COptions& options);
[[nodiscard]] ViewDataRequest MakeViewData(const ListingSort& sort, orv::COptions& options);
