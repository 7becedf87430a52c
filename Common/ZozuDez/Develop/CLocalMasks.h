// CLocalMasks: the masks of brushes and gradients for a preview, kept from one render to the next.
//
// Settings hold only strokes. A mask is painted again when those differ, and of a brush only its newest stroke.
#pragma once

#include "Common/PImage/Develop/Settings/CDevelopParams.h"

namespace orv {

struct RAWRenderSettings;

class CLocalMasks {
public:
    void GiveMasks(CDevelopParams& params, const CDIBPtr& picture, const RAWRenderSettings* raw);

private:
    struct Painted {
        QStringList strokes;
        CDIBPtr mask;
    };
    struct Slot {
        Painted whole, withoutLast;
    };
    CDIBPtr PaintBrush(Slot& slot, const QStringList& strokes, QSize size) const;

    CDIBPtr m_guide, m_guideSource; // for brushes that keep to hues or tones
    std::array<std::array<Slot, CSelectiveAdjustmentGroup::s_entryCount>, 6> m_slots;
};

} // namespace orv
