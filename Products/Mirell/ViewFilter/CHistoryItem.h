// CHistoryItem: everything that decides what a window shows. Back and Forward, saved windows and the next start bring
// it back.
#pragma once

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/ViewFilter/CatalogSelection.h"

// The numbers are stored in settings.
enum class ViewFilterMode : int {
    Folders = 1,
    Catalog = 2,
    Calendar = 4,
    Search = 8,
    Collections = 32,
};

struct CalendarViewState;
struct CSearchPaneState;

class CHistoryItem {
public:
    ViewFilterMode mode = ViewFilterMode::Folders;

    CDirRefTable folders;
    bool withSubfolders = false;
    CatalogSelection catalog;
    std::vector<CatalogItem> collections;
    std::vector<CalendarDateRange> calendarRanges;
    std::shared_ptr<const CalendarViewState> calendarView; // how these were chosen; isn't stored
    CatalogQuery search;                                   // its text may narrow a selection of the catalog
    QString searchText;                                    // names what the search pane asked for
    std::shared_ptr<const CSearchPaneState> searchPane;    // when the search was made there; isn't stored
};
