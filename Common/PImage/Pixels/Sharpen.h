// Gives pictures that were made smaller their bite back.
#pragma once

class QImage;
class QRect;

namespace orv {

// A light sharpening of fine detail in this part of an RGB32 picture; pixels around the part aren't looked at, so
// pieces that are drawn one after the other fit together to within a level or two.
void SharpenReduced(QImage& picture, const QRect& part);

} // namespace orv
