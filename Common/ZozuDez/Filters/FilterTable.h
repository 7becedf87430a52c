// The filter pages of the editor: the sheets that a session can open, and the list from which a person chooses.
#pragma once

#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"

#include <span>

namespace orv {

class CTabFilterSheet;
struct FilterMenuItem;

[[nodiscard]] std::span<const FilterEntry> GetFilterTable();
[[nodiscard]] std::span<const FilterMenuItem> GetFilterMenu();

// The pages of a sheet with this number, or with -1 all that are offered. Null when there is none, and when they
// can't work on the host's picture, which the person is told.
[[nodiscard]] std::unique_ptr<CTabFilterSheet> CreateFilterSheet(IFilterCB& host, std::string_view sheet, int number);
// For an edit session the sheet in a CFilterDlg; for other hosts the sheet alone.
[[nodiscard]] std::unique_ptr<IEditFilter> CreateFilterDialog(IFilterCB& host, std::string_view sheet, int number);

} // namespace orv
