// What the pages share whose values are lengths in the picture or on paper.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/ZozuDez/Filters/FilterValues.h"

#include <QSize>

#include <array>

namespace orv {

struct FilterCall;

constexpr int LongestSide = 100'000;
constexpr std::array UnitsPerInch{0.0, 1.0, 2.54, 25.4}; // by "Units"; the first is pixels

// The picture that the values are for.
[[nodiscard]] inline QSize MeasuredOn(const FilterValues& values)
{
    return {values.Int("image_width"), values.Int("image_height")};
}

inline void SetMeasuredOn(FilterValues& values, QSize picture)
{
    values.Set("image_width", double(picture.width())).Set("image_height", double(picture.height()));
}

// Who says how large a picture is on paper wants it printed so. 0: it stays as it was.
[[nodiscard]] CDIBPtr WithResolution(const CDIBPtr& result, const FilterCall& call, double pixelsPerInch);

} // namespace orv
