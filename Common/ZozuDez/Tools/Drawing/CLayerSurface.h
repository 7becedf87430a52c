// CLayerSurface: the selected layer's image or mask, to be drawn on for one step. Without a Commit all is taken back.
#pragma once

#include "Common/PImage/Drawing/PaintSurface.h"
#include "Common/ZozuDez/Session/CRecordedStroke.h"

namespace orv {

class CEditMgr;

class CLayerSurface final : public IPaintSurface {
public:
    explicit CLayerSurface(CEditMgr& session);

    [[nodiscard]] QRect GetRect() const override { return m_pLive ? m_pLive->GetRect() : QRect(); } // empty: not now
    [[nodiscard]] CDIBPtr GetOriginal(const QRect& area) const override { return m_pLive->GetOriginal(area); }
    bool Put(const CDIBPtr& patch, QPoint at) override { return m_pLive->Put(patch, at); }

    // The last thing to be called. False when there was no memory for the step.
    bool Commit(const QString& name, std::shared_ptr<const DrawingInstruction> instruction,
        const BrushEffectSettings& effect = {});

private:
    CEditMgr& m_session;
    CRecordedStroke m_stroke;
    CLiveStroke* m_pLive;
};

} // namespace orv
