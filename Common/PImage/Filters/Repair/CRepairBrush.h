// Two brushes that mend what a stroke covers with what lies some way off, so that no seam shows.
//
// Of CRepairBrushParams: m_pImage is the stroke as an 8-bit mask of the source's size, m_bounds the area to mend,
// m_position the way from there to what lends its pixels, m_points the stroke's line. All count from the top left.
// The result is empty when nothing of that lies inside the picture.
#pragma once

#include "Common/PImage/Filters/CImageFilter.h"
#include "Common/PImage/Filters/Params/RepairParams.h"

namespace orv {

// Heals: takes only the fine texture, and lays it on the colours of the stroke's own rim.
class CRepairBrush : public CImageFilter {
public:
    CRepairBrush();
    [[nodiscard]] int GetNameID() const override { return 8134; }

    // The part of the area that lies inside the picture together with its source.
    [[nodiscard]] static QRect ClipRects(QSize picture, const QRect& area, QPoint offset);

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

// Clones, and bends the light and colour of the copy until it meets its new surroundings.
class CBlendedCloneBrush : public CImageFilter {
public:
    CBlendedCloneBrush();
    [[nodiscard]] int GetNameID() const override { return 8134; }

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
};

// Where the mask, of the picture's size, is above half, the patch goes into the picture in that way (Pérez, Gangnet,
// Blake). The patch has the picture's format and lies at `at`, inside of it.
void SeamlessCloneRegion(CDIB& picture, const CDIB& patch, QPoint at, const CDIB& mask);

// The area, with each pixel under the stroke in the colour of the rim that lies outwards from it.
[[nodiscard]] CDIBPtr FillFromOutside(const CDIBPtr& source, const QRect& area, const QPolygon& line, int diameter);

} // namespace orv
