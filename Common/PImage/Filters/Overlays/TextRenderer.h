// TextRenderer: draws a text with its bubble, bevel and effect; as a filter it lays that on a picture, with its shadow.
//
// What was placed on a picture of one size keeps its proportions on any other. Fonts need a QGuiApplication.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Overlays/CTextParams.h"
#include "Common/PImage/Filters/Overlays/OverlayEffects.h"

namespace orv {

class TextRenderer : public CImageFilter {
public:
    TextRenderer();
    [[nodiscard]] int GetNameID() const override { return 8134; }

    // For a picture of this size. Empty when there is nothing to draw, and without memory.
    [[nodiscard]] static OverlayPicture Render(const CTextParams& params, QSize pictureSize);
    [[nodiscard]] static OverlayPicture RenderShadow(
        const OverlayPicture& text, const CTextParams& params, QSize pictureSize);
    [[nodiscard]] static QRect Place(const CTextParams& params, QSize pictureSize);

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
