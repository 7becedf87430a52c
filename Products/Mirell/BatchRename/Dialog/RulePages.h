// The page of one rule in the rename dialog. What is changed there is in the rule at once.
#pragma once

#include "Products/Mirell/BatchRename/Names/CBatchFileRenameParams.h"

class QWidget;

[[nodiscard]] QString GetRuleName(size_t kind); // by the rule's place in RenameRuleKinds
// The rule must stay where it is as long as the page is seen.
[[nodiscard]] QWidget* MakeRulePage(CBatchFileRenameParams::RenameRule& rule, const std::function<void()>& changed);

void RememberTemplate(const QString& pattern); // for the list of the template's field
