// CHistoryItem: everything that decides what a window shows. Back and Forward, saved windows and the next start bring
// it back.
#pragma once

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/ViewFilter/CatalogSelection.h"

// Which selection is in force. The numbers are stored in settings.
enum class ViewFilterMode : int {
    Folders = 1,
    Catalog = 2,
    Calendar = 4,
    Search = 8,
    Combined = 16, // selective browsing: files must fit all of them; a text narrows it, too
    Collections = 32,
};

struct CalendarViewState;
struct CSearchPaneState;

class CHistoryItem {
public:
    ViewFilterMode mode = ViewFilterMode::Folders;
    // The selections that count in the combined mode, as bits of ViewFilterMode. The others are kept, and wait.
    static constexpr int AllParts = 1 | 2 | 4 | 32;
    int parts = AllParts;

    CDirRefTable folders;
    bool withSubfolders = false;
    CatalogSelection catalog;
    std::vector<CatalogItem> collections;
    std::vector<CalendarDateRange> calendarRanges;
    std::shared_ptr<const CalendarViewState> calendarView; // how these were chosen; isn't stored
    CatalogQuery search;                                   // its text may narrow another selection
    QString searchText;                                    // names what the search pane asked for
    std::shared_ptr<const CSearchPaneState> searchPane;    // when the search was made there; isn't stored

    [[nodiscard]] bool IsCombined() const { return mode == ViewFilterMode::Combined; }
    [[nodiscard]] bool Counts(ViewFilterMode part) const
    {
        return mode == part || (IsCombined() && parts & static_cast<int>(part));
    }
    [[nodiscard]] bool IsNarrowed() const;   // by something that only the catalog knows
    [[nodiscard]] bool ListsFolders() const; // as the disk has them
    void Forget(int forgottenParts);         // these selections
};
