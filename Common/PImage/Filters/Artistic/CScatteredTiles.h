// CScatteredTiles: cuts a picture into tiles and pushes each a little.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CScatteredTilesParams : CFilterParamsOf<CScatteredTilesParams> {
    int m_horizontalWidth = 600; // ten-thousandths of the diagonal
    int m_verticalWidth = 1;
    bool m_square = true; // as high as wide
    int m_scatterAmount = 80;
    ColorQuad m_bgColor;
    int m_randomSeed = 1;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"HorizontalWidth", m_horizontalWidth, 1, 1000}, {"VerticalWidth", m_verticalWidth, 1, 1000},
            {"Square", m_square}, {"ScatterAmount", m_scatterAmount, 1, 1000}, {"BGColor", m_bgColor},
            {"RandomSeed", m_randomSeed, 0, 999}};
    }
};

class CScatteredTiles : public CImageFilter {
public:
    CScatteredTiles();
    [[nodiscard]] int GetNameID() const override { return 8186; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

} // namespace orv
