// CFreeAngleCrop: cuts out a rectangle that lies at an angle and sets it upright, or shows where it lies.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Pixels/CSampler.h"

#include <array>

namespace orv {

struct CFreeAngleCropParams : CFilterParamsOf<CFreeAngleCropParams> {
    std::array<QPointF, 4> m_corners{}; // parts of the width and the height, from the bottom left
    bool m_rotateThenCut = true;        // else the picture is faded around the frame, which gets handles
    bool m_keepAspect = false;
    double m_aspectRatio = 1;
    bool m_usePictureAspect = false;
    bool m_drawGuides = false;
    bool m_guidesAtThirds = true; // else every 60 pixels
    Interpolation m_interpolation = Interpolation::Bilinear;

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_corners), Unstored(m_rotateThenCut), Unstored(m_keepAspect), Unstored(m_aspectRatio),
            Unstored(m_usePictureAspect), Unstored(m_drawGuides), Unstored(m_guidesAtThirds),
            Unstored(m_interpolation)};
    }
};

class CFreeAngleCrop : public CImageFilter {
public:
    CFreeAngleCrop();
    [[nodiscard]] int GetNameID() const override { return 8206; }
    [[nodiscard]] QSize GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const override;

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
