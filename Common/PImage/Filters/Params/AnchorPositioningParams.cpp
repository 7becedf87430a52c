#include "Common/PImage/Filters/Params/AnchorPositioningParams.h"

namespace orv {

FieldList AnchorPositioningParams::Fields()
{
    static constexpr std::array points{
        "WAP_UNANCHORED", "WAP_TL", "WAP_TC", "WAP_TR", "WAP_ML", "WAP_MC", "WAP_MR", "WAP_BL", "WAP_BC", "WAP_BR"};
    static constexpr std::array edges{"Top", "Bottom", "Left", "Right", "Centre"};
    static constexpr std::array measures{"Pixels", "Percent"};
    return {{"Rect", m_rect}, {"WatermarkAnchorPoint", m_anchorPoint, -1, 8, points},
        {"OriginalImageWidth", m_originalImageWidth, 0, 1 << 24},
        {"OriginalImageHeight", m_originalImageHeight, 0, 1 << 24}, {"ImageEdgeH", m_imageEdgeH, 0, 4, edges},
        {"RectEdgeH", m_rectEdgeH, 0, 4, edges}, {"ImageEdgeV", m_imageEdgeV, 0, 4, edges},
        {"RectEdgeV", m_rectEdgeV, 0, 4, edges}, {"MeasureModeH", m_measureModeH, 0, 1, measures},
        {"MeasureModeV", m_measureModeV, 0, 1, measures}, {"PixelsH", m_pixelsH, -(1 << 24), 1 << 24},
        {"PixelsV", m_pixelsV, -(1 << 24), 1 << 24}, {"PercentH", m_percentH, -1e4, 1e4},
        {"PercentV", m_percentV, -1e4, 1e4}, {"Active", m_active}, {"AspectRatio", m_aspectRatio, -1, 1e6},
        {"HeightPercentage", m_heightPercentage, -1, 1e4}};
}

} // namespace orv
