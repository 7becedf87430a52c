// CWatermarkParams: a picture on a picture.
#pragma once

#include "Common/PImage/Filters/CFilterParams.h"
#include "Common/PImage/Filters/Params/AnchorPositioningParams.h"

namespace orv {

struct CWatermarkParams : CFilterParamsOf<CWatermarkParams> {
    QString m_imagePath;
    CDIBPtr m_pImage;
    int m_opacity = 100;
    int m_blendMode = 0;
    bool m_applyTransparency = false; // one colour is see-through
    ColorQuad m_transColor;
    QRect m_originalRect; // the picture that it was placed on
    QRect m_imageRect;    // its place there
    bool m_applyAlphaChannel = false;
    bool m_constrainAspect = false;
    double m_aspectRatio = 1;
    std::optional<AnchorPositioningParams> m_anchor;

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_imagePath), Unstored(m_pImage), {"Opacity", m_opacity, 0, 100},
            {"BlendMode", m_blendMode, 0, 24}, {"ApplyTransparency", m_applyTransparency}, {"TransColor", m_transColor},
            {"Original", m_originalRect}, {"Img", m_imageRect}, {"ApplyAlphaChannel", m_applyAlphaChannel},
            {"ConstrainAspect", m_constrainAspect}, {"AspectRatio", m_aspectRatio, 1e-6, 1e6},
            {"AnchorPositioningParams", m_anchor}};
    }
};

} // namespace orv
