#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustment.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Masks.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Undo/CUndoRedoCacheManager.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"

namespace orv {

namespace {

constexpr SAKey EditBrush{SAKind::Brush, SATab::Edit};

class CUndoRedoOpSetAdjustmentMask : public IUndoRedoOperation {
public:
    CUndoRedoOpSetAdjustmentMask(CSelectiveAdjustment& owner, SAKey key, int index, const SAMaskSlot& before)
        : m_owner(owner)
        , m_key(key)
        , m_index(index)
    {
        Keep(before);
    }

    Result<> Execute(UndoDirection) override
    {
        const Result<CDIBPtr> mask = GetKeptPixels(m_mask);
        if (!mask)
            return tl::unexpected(mask.error());
        SAMaskSlot other{CDIBAndCachedVersions(*mask), m_pInstructions};
        Keep(m_owner.GetStore().Slot(m_key, m_index));
        m_owner.SetSlot(m_key, m_index, std::move(other));
        return {};
    }
    [[nodiscard]] CacheDIBs GetCacheDIBs() const override { return m_mask ? CacheDIBs{m_mask} : CacheDIBs(); }
    [[nodiscard]] bool EndsWithGroup() const override { return true; }

private:
    void Keep(const SAMaskSlot& slot)
    {
        m_mask = KeepPixels(slot.mask.GetVersion());
        m_pInstructions = slot.instructions;
    }

    CSelectiveAdjustment& m_owner;
    SAKey m_key;
    int m_index;
    CacheDIBPtr m_mask;
    SAInstructionsPtr m_pInstructions;
};

SAInstructionsPtr WithStroke(const SAInstructionsPtr& before, std::shared_ptr<const DrawingInstruction> stroke)
{
    auto instructions = before ? *before : CSelectiveAdjustmentInstructions();
    if (stroke)
        instructions.strokes.push_back(std::move(stroke));
    return std::make_shared<const CSelectiveAdjustmentInstructions>(std::move(instructions));
}

SAInstructionsPtr Inverted(const SAInstructionsPtr& before)
{
    const auto inversion = std::make_shared<CAirbrushInstructions>();
    inversion->Invert = true;
    return WithStroke(before, inversion);
}

} // namespace

CSelectiveAdjustment::CSelectiveAdjustment(CEditedPicture& picture, CEditHistory& history, CUndoRedoCacheManager& cache)
    : m_picture(picture)
    , m_history(history)
    , m_cache(cache)
{
}

CSelectiveAdjustment::~CSelectiveAdjustment()
{
    m_cache.Forget(this);
}

QRect CSelectiveAdjustment::GetCanvas() const
{
    return {{}, m_picture.Document().GetCanvasSize()};
}

void CSelectiveAdjustment::ActivateAdjustmentTarget(SAKey target, int index)
{
    CancelStroke();
    m_target = target;
    m_index = std::clamp(index, 0, CSelectiveAdjustmentMaskStore::SlotCount - 1);
    Q_EMIT TargetChanged();
    Q_EMIT MaskChanged(GetCanvas());
}

CDIBAndCachedVersions CSelectiveAdjustment::GetMask() const
{
    if (!HasTarget())
        return {};
    const CDIBAndCachedVersions& mask = m_store.Slot(m_target, m_index).mask;
    return mask.IsEmpty() ? CDIBAndCachedVersions(GetBlankPixels(GetCanvas().size(), FormatGray8, Blank::Clear)) : mask;
}

SAInstructionsPtr CSelectiveAdjustment::GetInstructions() const
{
    if (!HasTarget())
        return nullptr;
    const SAInstructionsPtr& instructions = m_store.Slot(m_target, m_index).instructions;
    return instructions ? instructions : WithStroke({}, {}); // an empty mask is a limit too
}

void CSelectiveAdjustment::SetSlot(SAKey key, int index, SAMaskSlot slot)
{
    m_store.Slot(key, index) = std::move(slot);
    Q_EMIT MaskChanged(GetCanvas());
}

void CSelectiveAdjustment::Record(const QString& name, const SAMaskSlot& before)
{
    m_history.AddOperation(CUndoRedoParamSetAdjustmentMask(name),
        std::make_unique<CUndoRedoOpSetAdjustmentMask>(*this, m_target, m_index, before));
}

void CSelectiveAdjustment::Change(const QString& name, SAMaskSlot slot)
{
    if (!HasTarget() || !m_history.PrepareStep())
        return;
    const SAMaskSlot before = Current();
    SetSlot(m_target, m_index, std::move(slot));
    Record(name, before);
}

bool CSelectiveAdjustment::BeginStroke()
{
    const auto openStep = HasTarget() ? m_history.OpenStep() : nullptr;
    if (!openStep)
        return false;
    m_gesture = Gesture{openStep, Current()};
    Current().mask = GetMask();
    Q_EMIT StrokeBegun();
    return true;
}

bool CSelectiveAdjustment::WriteMaskPatch(const CDIBPtr& patch, QPoint at)
{
    if (!m_gesture || !Current().mask.WritePatch(patch, at))
        return false;
    Q_EMIT MaskChanged({at, patch->GetSize()});
    return true;
}

void CSelectiveAdjustment::CommitAdjustmentStroke(std::shared_ptr<const DrawingInstruction> stroke)
{
    if (!m_gesture)
        return;
    const SAMaskSlot before = std::exchange(m_gesture, {})->before;
    Current().instructions = WithStroke(before.instructions, std::move(stroke));
    Record(Str(45241, "Adjustment mask"), before);
}

void CSelectiveAdjustment::CancelStroke()
{
    if (m_gesture)
        SetSlot(m_target, m_index, std::exchange(m_gesture, {})->before);
}

void CSelectiveAdjustment::ShowGradient(const CDIBPtr& mask)
{
    if (m_target.IsGradient() && (m_gesture || BeginStroke()))
        SetSlot(m_target, m_index, {CDIBAndCachedVersions(mask), Current().instructions});
}

void CSelectiveAdjustment::CommitGradient(const GradientCursorInfo& gradient, const CDIBPtr& mask)
{
    if (!m_target.IsGradient() || !mask)
        return;
    if (m_gesture)
        Current() = std::exchange(m_gesture, {})->before;
    const auto instructions = std::make_shared<CSelectiveAdjustmentInstructions>();
    instructions->gradient = gradient;
    Change(Str(45242, "Move adjustment mask"), {CDIBAndCachedVersions(mask), instructions});
}

void CSelectiveAdjustment::FillMask()
{
    if (const CDIBPtr white = GetBlankPixels(GetCanvas().size(), FormatGray8, Blank::White))
        Change(Str(45243, "Change adjustment mask"), {CDIBAndCachedVersions(white), Inverted({})});
}

void CSelectiveAdjustment::ClearMask()
{
    Change(Str(45243, "Change adjustment mask"), {});
}

void CSelectiveAdjustment::InvertMask()
{
    if (!HasTarget() || !m_history.PrepareStep()) // a gradient whose slider was just moved is placed first
        return;
    const SAInstructionsPtr drawn = Current().instructions;
    if (drawn && drawn->gradient && drawn->strokes.empty()) { // its handles show it, and can be dragged on
        const auto turned = std::make_shared<CSelectiveAdjustmentInstructions>(*drawn);
        GradientCursorInfo& gradient = *turned->gradient;
        if (gradient.isRadial)
            gradient.invertRadial = !gradient.invertRadial;
        else
            std::swap(gradient.start, gradient.end);
        if (const CDIBPtr mask = DrawGradient(gradient, GetCanvas().size()))
            Change(Str(45243, "Change adjustment mask"), {CDIBAndCachedVersions(mask), turned});
    } else if (const CDIBPtr mask = CDIBFactory::GetInstance()->Clone(GetMask().GetVersion());
               mask && IP_InvertGray(mask)) {
        Change(Str(45243, "Change adjustment mask"), {CDIBAndCachedVersions(mask), Inverted(drawn)});
    }
}

void CSelectiveAdjustment::PutMaskAside()
{
    if (const SAMaskSlot& slot = m_store.Slot(EditBrush, 0); HasTarget() && !slot.mask.IsEmpty()) {
        m_saved = {KeepPixels(slot.mask.GetVersion()), slot.mask.GetSize(), slot.instructions};
        m_cache.Start(this, {m_saved.mask});
    }
    m_store.Reset();
    Q_EMIT MaskChanged(GetCanvas());
}

bool CSelectiveAdjustment::HasSavedMask() const
{
    return m_saved.mask && m_saved.size == GetCanvas().size();
}

bool CSelectiveAdjustment::RestoreSavedMask()
{
    if (m_target.tab != SATab::Edit || !HasSavedMask())
        return false;
    const Result<CDIBPtr> mask = m_saved.mask->Get();
    if (mask)
        Change(Str(45243, "Change adjustment mask"), {CDIBAndCachedVersions(*mask), m_saved.instructions});
    return mask.has_value();
}

void CSelectiveAdjustment::ForgetSavedMask()
{
    m_saved = {};
}

void CSelectiveAdjustment::Reset()
{
    m_gesture.reset();
    m_store.Reset();
    ChangeOverlay([&] {
        m_chosenOverlay.reset();
        m_suggestedOverlay = false;
    });
    ActivateAdjustmentTarget({});
}

void CSelectiveAdjustment::ChangeOverlay(const std::function<void()>& change)
{
    const auto before = std::pair(IsOverlayShown(), m_overlayColour);
    change();
    if (before != std::pair(IsOverlayShown(), m_overlayColour))
        Q_EMIT OverlayChanged();
}

void CSelectiveAdjustment::ShowOverlay(bool show)
{
    ChangeOverlay([&] { m_chosenOverlay = show; });
}

void CSelectiveAdjustment::SuggestOverlay(bool show)
{
    ChangeOverlay([&] { m_suggestedOverlay = show; });
}

void CSelectiveAdjustment::SetOverlayColour(ColorQuad colour)
{
    ChangeOverlay([&] { m_overlayColour = colour; });
}

} // namespace orv
