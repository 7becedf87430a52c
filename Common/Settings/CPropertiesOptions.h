// CPropertiesOptions: the properties pane.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

class CPropertiesOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<int> defaultPropertyTab{this, "DefaultPropertyTab", 0}; // the one shown first

    // Answers to keywords and categories that differ between a file and the catalog
    Option<int> iptcConflictKeywordsAction{this, "IptcConflictKeywordsAction", 0};
    Option<int> iptcConflictSuppCatsAction{this, "IptcConflictSuppCatsAction", 0};
    Option<bool> iptcConflictKeywordsDontAskAgain{this, "IptcConflictKeywordsDontAskAgain", false};
    Option<bool> iptcConflictSuppCatsDontAskAgain{this, "IptcConflictSuppCatsDontAskAgain", false};
    Option<bool> iptcConflictApplyToAll{this, "IptcConflictApplyToAll", true};
    Option<char16_t> iptcConflictKeywordsReplaceChar{this, "IptcConflictKeywordsReplaceChar", u'_'};
    Option<char16_t> iptcConflictSuppCatsReplaceChar{this, "IptcConflictSuppCatsReplaceChar", u'_'};

    void SetDefaults() override;
};

} // namespace orv
