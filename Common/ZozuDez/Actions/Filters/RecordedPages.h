// The ways from a page's values to the action that is recorded. Each answers null when it has none for them.
#pragma once

#include "Common/ZozuDez/Actions/Filters/CFilterAction.h"

namespace orv {

class FilterValues;
struct FilterDescription;

// Of a kind that is a filter with its parameters, of one with values of its own, and of the one that takes any page.
[[nodiscard]] std::shared_ptr<CFilterAction> ActionOfEffect(
    const FilterDescription& page, const FilterValues& values, QSize picture);
[[nodiscard]] std::shared_ptr<CFilterAction> ActionOfPageKind(
    const FilterDescription& page, const FilterValues& values, QSize picture);
[[nodiscard]] std::shared_ptr<CFilterAction> ActionOfAddition(
    const FilterDescription& page, const FilterValues& values, QSize picture);
[[nodiscard]] std::shared_ptr<CFilterAction> ActionOfColours(
    const FilterDescription& page, const FilterValues& values, QSize picture);
[[nodiscard]] std::shared_ptr<CFilterAction> ActionOfAnyPage(const FilterDescription& page, const FilterValues& values);

} // namespace orv
