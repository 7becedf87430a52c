// CExpandImage: puts a picture on a canvas of another size. What reaches beyond it is cut off.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

struct CResizeCanvasParams : CFilterParamsOf<CResizeCanvasParams> {
    static constexpr int MaxSide = 262'000;

    ColorQuad m_background;
    int m_alpha = 0; // of the background, in 16 bits
    int m_bottomMargin = 0, m_leftMargin = 0;
    QSize m_filteredImageSize{0, 0}; // the new canvas
    QSize m_imageSize{0, 0};         // the picture that the values were chosen for

    // Where the top left corner of a picture of this size goes.
    [[nodiscard]] QPoint GetOffset(QSize picture) const
    {
        return {m_leftMargin, m_filteredImageSize.height() - picture.height() - m_bottomMargin};
    }

    [[nodiscard]] FieldList Fields() override
    {
        return {{"FilteredImageSize", m_filteredImageSize}, {"Background", m_background},
            {"BottomMargin", m_bottomMargin, -MaxSide, MaxSide}, {"LeftMargin", m_leftMargin, -MaxSide, MaxSide},
            {"Alpha", m_alpha, 0, 0xFFFF}, Unstored(m_imageSize)};
    }
};

class CExpandImage : public CImageFilter {
public:
    enum class Fill {
        Background, // with the alpha of the settings
        LikeMask,   // the one value that a mask has everywhere, else white
        Black,
        Transparent,
    };

    explicit CExpandImage(Fill fill = Fill::Background);
    [[nodiscard]] int GetNameID() const override { return 45317; }
    [[nodiscard]] QSize GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const override;

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;

private:
    Fill m_fill;
};

} // namespace orv
