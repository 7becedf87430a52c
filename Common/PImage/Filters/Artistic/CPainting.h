// CPainting: paints a picture anew with strokes of a brush.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CPaintingParams : CFilterParamsOf<CPaintingParams> {
    int m_brushSize = 100;
    int m_density = 1200;
    int m_paintThickness = 15;
    int m_colorfulness = 25;
    bool m_useOriginalColor = true; // the canvas has the picture's colours; else m_color
    ColorQuad m_color{255, 255, 255};
    int m_randomSeed = 1;
    QSize m_referenceSize; // of the whole picture, when a piece is filtered

    [[nodiscard]] FieldList Fields() override
    {
        return {{"BrushSize", m_brushSize, 1, 200}, {"Density", m_density, 0, 5000},
            {"PaintThickness", m_paintThickness, 0, 100}, {"Colorfulness", m_colorfulness, -100, 100},
            {"UseOriginalColor", m_useOriginalColor}, {"Color", m_color}, {"RandomSeed", m_randomSeed},
            Unstored(m_referenceSize)};
    }
};

class CPainting : public CImageFilter {
public:
    CPainting();
    [[nodiscard]] int GetNameID() const override { return 8215; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
