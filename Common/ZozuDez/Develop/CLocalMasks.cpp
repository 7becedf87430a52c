#include "Common/ZozuDez/Develop/CLocalMasks.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/PImage/Develop/LocalAdjustmentMasks.h"
#include "Common/PImage/Drawing/CBrushStroke.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"

namespace orv {

namespace {

CDIBPtr WithStroke(const CDIBPtr& mask, const QString& text, const CDIBPtr& guide)
{
    CAirbrushInstructions stroke;
    if (!mask || !stroke.SetText(text))
        return mask;
    stroke.ToolNumber = int(BrushKind::Mask);
    CPictureSurface surface(mask);
    return DrawStroke(surface, stroke, {.guide = guide}) ? surface.GetResult() : CDIBPtr();
}

} // namespace

void CLocalMasks::GiveMasks(CDevelopParams& params, const CDIBPtr& picture, const RAWRenderSettings* raw)
{
    const QSize size = GetMaskSize(picture->GetSize());
    if (params.HasBrushStrokeWithMode() && std::exchange(m_guideSource, picture) != picture)
        m_guide = MakeMaskGuide(picture, raw, size);
    const auto eachSlot = [&](const auto& visit) {
        for (size_t group = 0; group < m_slots.size(); ++group)
            for (size_t index = 0; index < m_slots[group].size(); ++index)
                visit(params.GetSelectiveGroups()[group]->Kind, params.GetSelectiveGroups()[group]->Entries[index],
                    m_slots[group][index]);
    };
    eachSlot([&](MaskKind kind, SelectiveAdjustmentEntry& entry, Slot& slot) {
        if (entry.Strokes == slot.whole.strokes)
            entry.Mask = slot.whole.mask;
        else if (kind == MaskKind::Brush && !entry.Strokes.isEmpty())
            entry.Mask = PaintBrush(slot, entry.Strokes, size);
    });
    BuildLocalAdjustmentMasks(params, size, m_guide); // those that have none yet
    eachSlot([](MaskKind, const SelectiveAdjustmentEntry& entry, Slot& slot) {
        slot.whole = {entry.Strokes, entry.Mask};
    });
}

CDIBPtr CLocalMasks::PaintBrush(Slot& slot, const QStringList& strokes, QSize size) const
{
    const QStringList earlier = strokes.first(strokes.size() - 1);
    if (slot.whole.mask && slot.whole.strokes == earlier) {
        slot.withoutLast = slot.whole;
    } else if (!slot.withoutLast.mask || slot.withoutLast.strokes != earlier) {
        CDIBPtr mask = CDIBFactory::GetInstance()->GetGrayDIB(size.width(), size.height());
        if (!mask || !IP_Fill(mask, {}))
            return {};
        for (const QString& stroke : earlier)
            mask = WithStroke(mask, stroke, m_guide);
        slot.withoutLast = {earlier, mask};
    }
    return WithStroke(slot.withoutLast.mask, strokes.last(), m_guide);
}

} // namespace orv
