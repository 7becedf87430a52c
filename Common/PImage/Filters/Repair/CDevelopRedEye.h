// CDevelopRedEye: within a circle around each eye, takes the colour from what is red and darkens the pupil.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Params/RepairParams.h"

namespace orv {

// Centres are parts of the source's width and height, from the top left; radii are parts of its diagonal.
class CDevelopRedEye : public CImageFilter {
public:
    CDevelopRedEye();
    [[nodiscard]] int GetNameID() const override { return 8134; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
