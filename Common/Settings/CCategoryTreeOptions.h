// CCategoryTreeOptions: what the trees of categories, keywords, people and saved searches share.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

class CCategoryTreeOptions : public COptionsTemplate {
public:
    explicit CCategoryTreeOptions(const QString& keyPath);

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
    Option<int> categoryExpandedStates{this, "CategoryExpandedStates", 255}; // a bit for each top item
    Option<bool> categoryShowIcons{this, "CategoryShowIcons", true};
    Option<bool> categoryShowAssignButtons{this, "CategoryShowAssignButtons", false};
    Option<QString> categoryBurnImageLocation{this, "CategoryBurnImageLocation", DefaultBurnLocation()};

    // Hints that are shown until the user has seen them
    Option<bool> showFaceNotAssignedDlg{this, "ShowFaceNotAssignedDlg", true};
    Option<bool> showFaceAutoAssignedDlg{this, "ShowFaceAutoAssignedDlg", true};
    Option<bool> showFaceSuggestedDlg{this, "ShowFaceSuggestedDlg", true};
    Option<bool> showImageWellDlg{this, "ShowImageWellDlg", true};
    Option<bool> showVideosDlg{this, "ShowVideosDlg", true};
    Option<bool> showUncategorizedDlg{this, "ShowUncategorizedDlg", true};
    Option<bool> showUnratedDlg{this, "ShowUnratedDlg", true};
    Option<bool> showUnlabeledDlg{this, "ShowUnlabeledDlg", true};

    QByteArray commonlyUsed; // the trees' own list, kept as it is

    void Load() override;
    void Save() override;

private:
    static QString DefaultBurnLocation();
    OwnValues m_ownValues{this, commonlyUsed};
};

} // namespace orv
