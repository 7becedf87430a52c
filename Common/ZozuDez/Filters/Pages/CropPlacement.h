// Where the frame of a crop goes on other pictures: one answer for the page and for recorded actions.
#pragma once

#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/ZozuDez/Filters/FilterValues.h"

namespace orv {

// "Proportion" of the page; from Custom + 1 on, one of its list.
namespace CropRatio {
enum Value { Free, OfPicture, Custom };
}

// The page's frame, and how its place is told.
[[nodiscard]] QRect GetCropFrame(const FilterValues& values);
[[nodiscard]] AnchorPositioningParams GetCropPlacement(const FilterValues& values);
[[nodiscard]] CCropParams GetCropParams(const FilterValues& values, QSize picture);

// The frame of a recorded crop on a picture of another size. It keeps its place and its share of the picture, and turns
// with it. `scale` is that of the picture: distances in pixels follow it.
[[nodiscard]] QRect FitCropToImage(const CCropParams& params, QSize picture, double scale = 1);

} // namespace orv
