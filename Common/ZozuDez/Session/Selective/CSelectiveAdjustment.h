// CSelectiveAdjustment: the brush and gradient masks that say where a filter or an adjustment acts.
//
// The tools draw; this keeps the masks and how they were drawn, and records each change as a step of the open group.
// Those steps end with the group: once a filter is applied, its strokes mean nothing any more.
#pragma once

#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustmentMaskStore.h"
#include "Common/ZozuDez/Undo/CUndoRedoCacheDIB.h"

#include <QObject>

namespace orv {

class CEditHistory;
class CEditedPicture;
class CUndoRedoCacheManager;

class CSelectiveAdjustment final : public QObject {
    Q_OBJECT

public:
    CSelectiveAdjustment(CEditedPicture& picture, CEditHistory& history, CUndoRedoCacheManager& cache);
    ~CSelectiveAdjustment() override;

    // Without a kind nothing is limited, and the calls below do nothing. The masks stay.
    void ActivateAdjustmentTarget(SAKey target, int index = 0);
    [[nodiscard]] SAKey GetAdjustmentTarget() const { return m_target; }
    [[nodiscard]] int GetAdjustmentIndex() const { return m_index; }

    // Of the target: of the size of the canvas, and black until it is painted. Empty without a target.
    [[nodiscard]] CDIBAndCachedVersions GetMask() const;
    [[nodiscard]] SAInstructionsPtr GetInstructions() const;
    [[nodiscard]] const CSelectiveAdjustmentMaskStore& GetStore() const { return m_store; }

    // A stroke: patches of 8 bits, from the top left, until it is committed or cancelled.
    bool BeginStroke();
    bool WriteMaskPatch(const CDIBPtr& patch, QPoint at);
    void CommitAdjustmentStroke(std::shared_ptr<const DrawingInstruction> stroke);
    void CancelStroke();

    // While the handles are dragged, a mask of any size; then the real one.
    void ShowGradient(const CDIBPtr& mask);
    void CommitGradient(const GradientCursorInfo& gradient, const CDIBPtr& mask);

    // One step each.
    void FillMask();
    void ClearMask();
    void InvertMask();
    bool RestoreSavedMask(); // false when there is none for a picture of this size

    // No steps.
    void SetSlot(SAKey key, int index, SAMaskSlot slot);
    void PutMaskAside(); // after a filter: its brush mask is kept for the next, and all masks start anew
    [[nodiscard]] bool HasSavedMask() const;
    void Reset();
    void ForgetSavedMask();

    // A coloured veil over the mask, in the place of the effect. The person's choice beats a suggestion.
    void ShowOverlay(bool show);
    void SuggestOverlay(bool show);
    void SetOverlayColour(ColorQuad colour);
    [[nodiscard]] bool IsOverlayShown() const { return m_chosenOverlay.value_or(m_suggestedOverlay); }
    [[nodiscard]] ColorQuad GetOverlayColour() const { return m_overlayColour; }

Q_SIGNALS:
    void TargetChanged();
    void StrokeBegun();
    void MaskChanged(const QRect& area); // also when another mask counts now
    void OverlayChanged();

private:
    [[nodiscard]] bool HasTarget() const { return m_target.kind != SAKind::None; }
    [[nodiscard]] SAMaskSlot& Current() { return m_store.Slot(m_target, m_index); }
    [[nodiscard]] QRect GetCanvas() const;
    void Change(const QString& name, SAMaskSlot slot);
    void Record(const QString& name, const SAMaskSlot& before);
    void ChangeOverlay(const std::function<void()>& change);

    CEditedPicture& m_picture;
    CEditHistory& m_history;
    CUndoRedoCacheManager& m_cache;
    CSelectiveAdjustmentMaskStore m_store;
    SAKey m_target;
    int m_index = 0;

    struct Gesture {
        std::shared_ptr<const bool> openStep;
        SAMaskSlot before;
    };
    std::optional<Gesture> m_gesture;

    struct {
        CacheDIBPtr mask; // in the session's folder when memory is short
        QSize size;
        SAInstructionsPtr instructions;
    } m_saved;

    std::optional<bool> m_chosenOverlay;
    bool m_suggestedOverlay = false;
    ColorQuad m_overlayColour{.red = 255};
};

} // namespace orv
