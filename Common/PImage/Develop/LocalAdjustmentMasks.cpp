#include "Common/PImage/Develop/LocalAdjustmentMasks.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Develop/Settings/CDevelopParams.h"
#include "Common/PImage/Drawing/CBrushStroke.h"
#include "Common/PImage/Drawing/CGradientField.h"
#include "Common/PImage/Drawing/ShapeInstructions.h"
#include "Common/PImage/Fill.h"

namespace orv {

namespace {

CDIBPtr PaintMask(MaskKind kind, const QStringList& texts, QSize size, const CDIBPtr& picture)
{
    if (kind != MaskKind::Brush) {
        CGradientInstructions gradient;
        const bool isRead = gradient.SetText(texts.last());
        gradient.IsRadial = kind == MaskKind::RadialGradient;
        return isRead ? CreateGradientMask(gradient, size) : CDIBPtr();
    }
    CDIBPtr mask = CDIBFactory::GetInstance()->GetGrayDIB(size.width(), size.height());
    if (!mask || !IP_Fill(mask, {}))
        return {};
    for (const QString& text : texts) {
        CAirbrushInstructions stroke;
        if (!stroke.SetText(text))
            continue;
        stroke.ToolNumber = int(BrushKind::Mask);
        CPictureSurface surface(mask);
        if (!DrawStroke(surface, stroke, {.guide = picture}))
            return {};
        mask = surface.GetResult();
    }
    return mask;
}

} // namespace

QSize GetMaskSize(QSize picture)
{
    constexpr int LongestSide = 2000;
    return picture.scaled(LongestSide, LongestSide, Qt::KeepAspectRatio).boundedTo(picture).expandedTo({1, 1});
}

void BuildLocalAdjustmentMasks(CDevelopParams& params, QSize size, const CDIBPtr& picture)
{
    for (CSelectiveAdjustmentGroup* group : params.GetSelectiveGroups())
        for (SelectiveAdjustmentEntry& entry : group->Entries)
            if (!entry.Strokes.empty() && !entry.Mask)
                entry.Mask = PaintMask(group->Kind, entry.Strokes, size, picture);
}

} // namespace orv
