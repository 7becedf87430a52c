// CCategoryTreeOptions: what the trees of categories, keywords, people and saved searches share.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

class CCategoryTreeOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> showCategoryTreeEasySelect{
        this, "ShowCategoryTreeEasySelect", true}; // boxes to choose several at once
    Option<bool> enableCategoryTreeEasySelectTooltip{this, "EnableCategoryTreeEasySelectTooltip", true};
    Option<bool> categoryTreeMatchAll{
        this, "CategoryTreeMatchAll", false, OnReset::Keep}; // several chosen ones must all match, else any
    Option<bool> keywordTreeMatchAll{this, "KeywordTreeMatchAll", false, OnReset::Keep};
    Option<bool> peopleMatchAll{this, "PeopleMatchAll", false, OnReset::Keep};
    Option<bool> categoryTreeSavedSearchesMatchAll{this, "CategoryTreeSavedSearchesMatchAll", false, OnReset::Keep};
    Option<bool> categoryTreeIncludeSubCategories{this, "CategoryTreeIncludeSubCategories", false, OnReset::Keep};
    Option<bool> categoryConfirmDelWithAssigned{this, "CategoryConfirmDelWithAssigned", true};
    Option<bool> categoryConfirmDelWithSubDirs{this, "CategoryConfirmDelWithSubDirs", true};
    Option<bool> categoryConfirmFileRemoval{this, "CategoryConfirmFileRemoval", true};
    Option<bool> categoryShowIcons{this, "CategoryShowIcons", true};
    Option<bool> categoryShowAssignButtons{this, "CategoryShowAssignButtons", false};
};

} // namespace orv
