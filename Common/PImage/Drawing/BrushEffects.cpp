#include "Common/PImage/Drawing/BrushEffects.h"

#include "Common/PImage/Drawing/BrushKind.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Colour/CVibrance.h"
#include "Common/PImage/Filters/Detail/CUnsharpMask.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"
#include "Common/PImage/Filters/Tone/CCurves.h"
#include "Common/PImage/Filters/Tone/CurveTables.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"

#include <cmath>

namespace orv {

namespace {

CDIBPtr Filtered(
    const IPaintSurface& surface, const QRect& area, int margin, CImageFilter&& filter, const CFilterParams& params)
{
    const QRect wide = area.adjusted(-margin, -margin, margin, margin) & surface.GetRect();
    const CDIBPtr source = surface.GetOriginal(wide), result = source ? filter.Apply(source, params) : source;
    return wide == area ? result : CutPart(result, area.translated(-wide.topLeft()));
}

CDIBPtr Dodged(const IPaintSurface& surface, const QRect& area, int tones, int amount, int reach)
{
    const CDIBPtr source = surface.GetOriginal(area);
    if (!source)
        return {};
    const int count = source->Is16BitPerChannel() ? 65536 : 256;
    CCurvesParams params;
    params.m_masterCurve = tones == 0 ? BuildShadowToneCurveTable(amount, reach, count)
        : tones == 2                  ? BuildHighlightToneCurveTable(amount, reach, count)
                                      : BuildMidtoneToneCurveTable(amount, count);
    for (int& value : params.m_masterCurve)
        value = std::clamp(value, 0, count - 1);
    return CCurves().Apply(source, params);
}

// What has no source inside the picture stays as it is.
CDIBPtr Cloned(const IPaintSurface& surface, const QRect& area, QPoint offset)
{
    const CDIBPtr result = surface.GetOriginal(area);
    const QRect from = area.translated(offset) & surface.GetRect();
    if (!result || from.isEmpty())
        return result;
    const CDIBPtr copy = surface.GetOriginal(from);
    return copy && IP_CopyRect(copy, copy->GetRect(), result, from.topLeft() - offset - area.topLeft()) ? result
                                                                                                        : CDIBPtr();
}

} // namespace

QPoint ToStrokePixel(QPointF fraction, QSize picture)
{
    return {
        int(std::floor(fraction.x() * picture.width() + 0.5)), int(std::floor(fraction.y() * picture.height() + 0.5))};
}

QPoint GetCloneOffset(const CAirbrushInstructions& stroke, QSize picture)
{
    const auto* repair = dynamic_cast<const CRepairToolInstructions*>(&stroke);
    return repair ? ToStrokePixel(repair->SourcePoint, picture) - ToStrokePixel(repair->AnchorPoint, picture)
                  : QPoint();
}

CDIBPtr MakeBrushEffect(const IPaintSurface& surface, const QRect& area, const CAirbrushInstructions& stroke,
    const BrushEffectSettings& settings)
{
    const QSize size = surface.GetRect().size();
    const int amount = std::clamp(stroke.TypeParam2, -100, 100);
    const auto kind = BrushKind(stroke.ToolNumber);
    switch (kind) {
    case BrushKind::Dodge:
    case BrushKind::Burn:
        return Dodged(surface, area, stroke.TypeParam1, kind == BrushKind::Burn ? -amount : amount, settings.toneReach);
    case BrushKind::Saturate:
    case BrushKind::Desaturate: {
        const int strength = kind == BrushKind::Desaturate ? -std::abs(amount) : amount;
        CVibranceParams params;
        if (settings.useVibrance)
            params.m_strength = strength;
        else
            std::ranges::fill(params.m_saturationCurve, strength);
        return Filtered(surface, area, 0, CVibrance(), params);
    }
    case BrushKind::Blur: {
        CGaussianBlurParams params;
        params.m_radius = std::max(float(amount * std::hypot(size.width(), size.height()) * 0.0001), 0.7F);
        params.m_integerRadius = true;
        return Filtered(surface, area, int(params.m_radius) + 3, CGaussianBlur(), params);
    }
    case BrushKind::Sharpen: {
        CUnsharpMaskParams params;
        params.m_amount = 3 * amount;
        params.m_radius = float(settings.sharpenRadius);
        params.m_threshold = settings.sharpenThreshold;
        return Filtered(surface, area, 2 * settings.sharpenRadius + 4, CUnsharpMask(), params);
    }
    default:
        return Cloned(surface, area, GetCloneOffset(stroke, size));
    }
}

} // namespace orv
