// CSurfaceStage: moves a picture and the masks of its brushes and gradients into their developed places.
#pragma once

#include "Common/PImage/Develop/Private/CRowSteps.h"
#include "Common/PImage/Develop/Private/CSourceStage.h"
#include "Common/PImage/Develop/Private/MovePixels.h"

namespace orv {

class CSurfaceStage {
public:
    // The picture stands for the mapper's source, at any size.
    [[nodiscard]] DevelopSurface Get(const DevelopJob& job, const CDevelopGeometryMapper& mapper,
        const CDIBPtr& picture, const TargetingMasks& targeting, const PixelMove& move);

private:
    CMemo<CDIBPtr, CDIBPtr, DevelopGeometry, PixelMove> m_pixels;
    std::array<CMemo<CDIBPtr, CDIBPtr, CDIBPtr, DevelopGeometry, PixelMove>, 48> m_weights;
};

} // namespace orv
