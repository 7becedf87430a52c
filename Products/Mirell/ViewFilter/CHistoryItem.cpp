#include "Products/Mirell/ViewFilter/CHistoryItem.h"

using enum ViewFilterMode;

bool CHistoryItem::ListsFolders() const
{
    return Counts(Folders) && !IsNarrowed() && search.text.isEmpty();
}

bool CHistoryItem::IsNarrowed() const
{
    return (Counts(Catalog) && !catalog.IsEmpty()) || (Counts(Collections) && !collections.empty())
        || (Counts(Calendar) && !calendarRanges.empty());
}

void CHistoryItem::Forget(int forgottenParts)
{
    const auto has = [=](ViewFilterMode part) { return (forgottenParts & static_cast<int>(part)) != 0; };
    if (has(Folders)) {
        folders = {};
        withSubfolders = false;
    }
    if (has(Catalog))
        catalog = {};
    if (has(Collections))
        collections.clear();
    if (has(Calendar)) {
        calendarRanges.clear();
        calendarView.reset();
    }
}
