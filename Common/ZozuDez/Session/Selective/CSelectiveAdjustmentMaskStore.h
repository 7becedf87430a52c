// CSelectiveAdjustmentMaskStore: the masks of brushes and gradients: eight for each kind and tab. A filter in Edit has
// only one, whatever draws on it: the first brush mask of the Tuning tab.
#pragma once

#include "Common/LayerEngine/CDIBAndCachedVersions.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustmentInstructions.h"

#include <array>

namespace orv {

struct SAMaskSlot {
    CDIBAndCachedVersions mask; // 8 bits: 0 no effect, 255 all of it. Empty while untouched
    SAInstructionsPtr instructions;
};

class CSelectiveAdjustmentMaskStore {
public:
    static constexpr int SlotCount = 8;

    // Any key leads somewhere: one that names no family, to the brushes of the Tuning tab.
    [[nodiscard]] SAMaskSlot& Slot(SAKey key, int index) { return m_slots[ListOf(key)].at(size_t(index)); }
    [[nodiscard]] const SAMaskSlot& Slot(SAKey key, int index) const { return m_slots[ListOf(key)].at(size_t(index)); }
    void Reset() { m_slots = {}; }

private:
    [[nodiscard]] static size_t ListOf(SAKey key)
    {
        const bool isKnown = key.kind >= SAKind::Brush && (key.tab == SATab::Tuning || key.tab == SATab::Detail);
        return isKnown ? size_t(key.kind) - size_t(SAKind::Brush) + (key.tab == SATab::Detail ? 3 : 0) : 0;
    }

    std::array<std::array<SAMaskSlot, SlotCount>, 6> m_slots;
};

} // namespace orv
