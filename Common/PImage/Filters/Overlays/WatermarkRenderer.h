// WatermarkRenderer: brings a watermark to its size and finds its mask; as a filter it lays it on a picture.
//
// It goes by m_imageRect on m_originalRect. Who follows an anchor sets these two for the picture at hand first.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Overlays/CWatermarkParams.h"
#include "Common/PImage/Filters/Overlays/OverlayEffects.h"

namespace orv {

class WatermarkRenderer : public CImageFilter {
public:
    WatermarkRenderer();
    [[nodiscard]] int GetNameID() const override { return 8134; }

    // On a picture of another shape it keeps its own, and its distance from the nearer edges.
    [[nodiscard]] static QRect Place(const CWatermarkParams& params, QSize pictureSize);

    // Empty without a picture or a place, and without memory. A draft, while it is dragged, is quicker when large.
    enum class Quality { Final, Draft };
    [[nodiscard]] static OverlayPicture Render(
        const CWatermarkParams& params, const QRect& place, Quality quality = Quality::Final);

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
