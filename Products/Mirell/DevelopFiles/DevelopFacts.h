// What was done to a picture in Develop, in words: only the groups that are switched on, and of most only the values
// that differ from the defaults.
#pragma once

#include "Products/Mirell/Controls/CPropertyList.h"

namespace orv {
class CDevelopParams;
}

[[nodiscard]] std::vector<mirell::CPropertyList::Group> DescribeDevelopSettings(const orv::CDevelopParams& params);
