// PositioningPacket: a frame's place, told as distances from the picture's edges. Tool and page exchange it, and the
// filter stores it.
#pragma once

#include "Common/PImage/Filters/Params/AnchorPositioningParams.h"

namespace orv {

using PositioningPacket = AnchorPositioningParams;

// One direction of it.
struct CRectPositioningParam {
    enum Reference { NearSide = 0, Centre = 1, FarSide = 2 };

    bool fromFarEdge = false; // of the picture: the right or the bottom one
    Reference reference = NearSide;
    bool inPercent = false;

    bool operator==(const CRectPositioningParam&) const = default;
};

[[nodiscard]] CRectPositioningParam GetAxis(const PositioningPacket& packet, Qt::Orientation axis);
void SetAxis(PositioningPacket& packet, Qt::Orientation axis, const CRectPositioningParam& placement);

// The packet's edges and units, with the distances and proportions of this frame.
[[nodiscard]] PositioningPacket BuildPositioningPacket(PositioningPacket packet, const QRect& frame, QSize image);

} // namespace orv
