// CMorphology: grows or shrinks a mask by so many pixels, in all directions nearly alike.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Params/BrushParams.h"

namespace orv {

class CMorphology : public CImageFilter {
public:
    CMorphology();

    [[nodiscard]] int GetNameID() const override { return 8250; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
