// Helpers for kinds whose list of stored fields depends on some of the values.
#pragma once

#include "Common/PImage/Filters/StoredFields.h"

#include <cmath>

namespace orv {

// Fields that depend on others come after them.
template<typename List>
[[nodiscard]] bool LoadInOrder(const CXMLNode& element, const List& list)
{
    for (size_t index = 0; index < list().size(); ++index)
        if (!LoadFields(element, {list()[index]}))
            return false;
    return true;
}

// What was typed, before a text kept it in single precision.
[[nodiscard]] inline double AsTyped(double value)
{
    return std::round(value * 1e6) / 1e6;
}

} // namespace orv
