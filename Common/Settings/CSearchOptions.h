// CSearchOptions: the search panes.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

class CSearchOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<int> searchQuickFlags{this, "SearchQuickFlags", 0x25D};
    Option<int> searchBasicFlags{this, "SearchBasicFlags", 3};
    Option<int> searchPaneFlags{this, "SearchPaneFlags", 7};
    Option<int> searchType{this, "SearchType", 0};
    Option<bool> searchFastDBSearch{this, "SearchFastDBSearch", true};

    void SetDefaults() override { }
};

} // namespace orv
