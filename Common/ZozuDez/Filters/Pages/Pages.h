// The descriptions of all pages, by topic, and what several of them share.
#pragma once

#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"

namespace orv {

void DescribeLight(FilterDescriptions& pages);
void DescribeEqualizer(FilterDescriptions& pages);
void DescribeColour(FilterDescriptions& pages);
void DescribeDetail(FilterDescriptions& pages);
void DescribeEffects(FilterDescriptions& pages);
void DescribeCrop(FilterDescriptions& pages);
void DescribeGeometry(FilterDescriptions& pages);
void DescribeAdditions(FilterDescriptions& pages);
void DescribeLens(FilterDescriptions& pages);
void DescribeRepairs(FilterDescriptions& pages);
void DescribeBrushes(FilterDescriptions& pages);
void DescribeLiquify(FilterDescriptions& pages);
void DescribeModules(FilterDescriptions& pages); // of plug-ins

// Enough of the picture for automatic values, and quick enough for the window's thread.
constexpr int SampleSide = 400;

// View tools. A click gives a point, in parts of the picture from its left and its lower edge; it sets the rows
// CentreAcross and CentreUp; it gives a colour.
void PickPoint(CSliderTabFilterPage& page, const std::function<void(QPointF)>& picked);
void PickCentre(CSliderTabFilterPage& page);
void PickColour(CSliderTabFilterPage& page, const std::function<void(const QColor&)>& picked, int mode = 1);

[[nodiscard]] inline ColorQuad ToQuad(const QColor& colour)
{
    return {uint8_t(colour.blue()), uint8_t(colour.green()), uint8_t(colour.red())};
}

} // namespace orv
