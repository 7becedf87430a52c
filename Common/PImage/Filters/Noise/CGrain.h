// CGrain: lays the grain of a film over a picture.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"

namespace orv {

class CGrain : public CImageFilter {
public:
    CGrain();
    [[nodiscard]] int GetNameID() const override { return 8888; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;

private:
    // Of the last run; another strength or piece uses it again.
    CDIBPtr m_texture;
    std::pair<float, float> m_shape; // the grains' size and softness
};

} // namespace orv
