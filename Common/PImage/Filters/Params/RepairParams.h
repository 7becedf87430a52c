// The settings of the filters that mend a picture from its own pixels.
#pragma once

#include "Common/PImage/Filters/CFilterParams.h"

namespace orv {

// One entry for each eye.
struct CRedEyeParams : CFilterParamsOf<CRedEyeParams> {
    std::vector<QPointF> m_centerPoints;
    std::vector<double> m_sizes;
    std::vector<double> m_darkeningAmounts;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"RedEyeCenterPoints", m_centerPoints}, {"RedEyeSizes", m_sizes},
            {"RedEyeDarkeningAmounts", m_darkeningAmounts}};
    }
};

struct CRepairBrushParams : CFilterParamsOf<CRepairBrushParams> {
    int m_feathering = 0;
    int m_nibWidth = 0;
    CDIBPtr m_pImage;
    QRect m_bounds;
    QPoint m_position;
    QPolygon m_points;

    [[nodiscard]] FieldList Fields() override
    {
        return {{"Feathering", m_feathering, 0, 10000}, {"NibWidth", m_nibWidth, 0, 10000}, Unstored(m_pImage),
            Unstored(m_bounds), Unstored(m_position), Unstored(m_points)};
    }
};

struct CRepairParams : CFilterParamsOf<CRepairParams> {
    int m_setting = 0;
    CDIBPtr m_pImage1;
    CDIBPtr m_pImage2;

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_setting), Unstored(m_pImage1), Unstored(m_pImage2)};
    }
};

struct CInpaintDParams : CFilterParamsOf<CInpaintDParams> {
    CDIBPtr m_pMask; // what is to be filled
    int m_setting1 = 0;
    int m_setting2 = 50;
    int m_setting3 = 4;
    int m_setting4 = 0;
    int m_setting5 = 2;
    int m_setting6 = 5;
    int m_blockSize = 0;
    int m_searchRange = 0;
    int m_blockSize2 = 0;
    int m_searchRange2 = 0;

    // Takes the mask, and the sizes of blocks and searches that suit it.
    void SetMask(const CDIBPtr& mask)
    {
        m_pMask = mask;
        const int side = mask ? std::min(mask->GetWidth(), mask->GetHeight()) : 0;
        m_blockSize2 = std::min(side / 8, 5);
        m_blockSize = m_blockSize2 + m_blockSize2 % 2;
        m_searchRange = std::min(side / 2, 70);
        m_searchRange2 = 2 * m_blockSize2;
    }

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(m_pMask), Unstored(m_setting1), Unstored(m_setting2), Unstored(m_setting3),
            Unstored(m_setting4), Unstored(m_setting5), Unstored(m_setting6), Unstored(m_blockSize),
            Unstored(m_searchRange), Unstored(m_blockSize2), Unstored(m_searchRange2)};
    }
};

} // namespace orv
