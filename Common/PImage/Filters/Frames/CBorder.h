// CBorder: lays a picture on a larger card, with a soft or shaped edge, a shadow or a bevel.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

#include <QMargins>

namespace orv {

enum class BorderMode { Edge = 0, DropShadow = 1, Bevel = 2 };

struct CBorderParams : CFilterParamsOf<CBorderParams> {
    bool m_useTexture = false;
    ColorQuad m_background{255, 255, 255};
    bool m_useEdgeShape = false;
    int m_topMargin = 200; // 1000 is a sixth of width plus height
    int m_bottomMargin = 200;
    int m_leftMargin = 200;
    int m_rightMargin = 200;
    int m_dropShadowBlur = 10;
    int m_dropShadowOpacity = 60;
    int m_dropShadowAngle = 45; // also that of the bevel's light
    int m_edgeBlur = 0;
    int m_bevelSize = 10;
    int m_bevelStrength = 25;
    double m_dropShadowDistance = 0.2; // also how high that light stands
    bool m_coloredBevel = true;
    BorderMode m_borderMode = BorderMode::Edge;
    QString m_texturePath;
    QString m_edgePath;
    CDIBPtr m_pTextureDIB;
    CDIBPtr m_pEdgeDIB; // white where the picture shows
    QSize m_imageSize;  // at which the texture has its own size; empty: the source's, by m_pixelScale

    [[nodiscard]] FieldList Fields() override
    {
        return {{"BackgroundType", m_useTexture}, {"Background", m_background}, {"EdgeType", m_useEdgeShape},
            {"TopMargin", m_topMargin, 0, 10000}, {"BottomMargin", m_bottomMargin, 0, 10000},
            {"LeftMargin", m_leftMargin, 0, 10000}, {"RightMargin", m_rightMargin, 0, 10000},
            {"DropShadowBlur", m_dropShadowBlur, 0, 100}, {"DropShadowOpacity", m_dropShadowOpacity, 0, 100},
            {"DropShadowAngle", m_dropShadowAngle, -360, 720}, {"EdgeBlur", m_edgeBlur, 0, 100},
            {"BevelSize", m_bevelSize, 0, 200}, {"BevelStrength", m_bevelStrength, 0, 1000},
            {"DropShadowDistance", m_dropShadowDistance, -1, 1}, {"ColoredBevel", m_coloredBevel},
            {"BorderMode", m_borderMode, 0, 2}, Unstored(m_texturePath), Unstored(m_edgePath), Unstored(m_pTextureDIB),
            Unstored(m_pEdgeDIB), Unstored(m_imageSize)};
    }
};

class CBorder : public CImageFilter {
public:
    CBorder();
    [[nodiscard]] int GetNameID() const override { return 8134; }
    [[nodiscard]] QSize GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const override;

    // In pixels, around a picture of this size.
    [[nodiscard]] static QMargins GetMargins(QSize size, const CBorderParams& params);
    [[nodiscard]] static QSize GetBorderedSize(QSize size, const CBorderParams& params)
    {
        return size.grownBy(GetMargins(size, params));
    }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
