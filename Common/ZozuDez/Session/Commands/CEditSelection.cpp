#include "Common/ZozuDez/Session/Commands/CEditSelection.h"

#include "Common/LayerEngine/CSelection.h"
#include "Common/PImage/Alpha.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Masks.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"

namespace orv {

namespace {

template<typename Value>
void CombineRows(CDIB& result, const CDIB& other, MaskCombine how)
{
    (void)ParallelRows(result.GetHeight(), 64, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            auto* to = reinterpret_cast<Value*>(result.GetScanLine(y));
            const auto* from = reinterpret_cast<const Value*>(other.GetScanLine(y));
            for (int x = 0, width = result.GetWidth(); x < width; ++x) {
                const auto both = int(uint32_t(to[x]) * from[x] / std::numeric_limits<Value>::max());
                to[x] = Value(how == MaskCombine::Add  ? to[x] + from[x] - both
                        : how == MaskCombine::Subtract ? std::max(to[x] - from[x], 0)
                                                       : both);
            }
        }
    });
}

void CombineInto(CDIB& result, const CDIB& other, MaskCombine how)
{
    (result.Is16BitPerChannel() ? CombineRows<uint16_t> : CombineRows<uint8_t>)(result, other, how);
}

} // namespace

CDIBPtr CombineMasks(const CDIBPtr& mask, const CDIBPtr& other, MaskCombine how)
{
    const CDIBPtr fitted = mask ? FitMask(other, mask->GetSize(), mask->GetPixelFormat()) : CDIBPtr();
    const CDIBPtr result = fitted ? CDIBFactory::GetInstance()->Clone(mask) : CDIBPtr();
    if (result)
        CombineInto(*result, *fitted, how);
    return result;
}

CEditSelection::CEditSelection(CEditedPicture& picture, CEditHistory& history)
    : m_picture(picture)
    , m_history(history)
{
    connect(&picture, &CEditedPicture::SelectionChanged, this, [this] {
        m_pTrial.reset();
        Refeather();
        Q_EMIT ShownSelectionChanged();
        Q_EMIT LimitsChanged();
    });
}

const SelectionPtr& CEditSelection::GetSelection() const
{
    return m_picture.GetSelection();
}

std::shared_ptr<CSelection> CEditSelection::CopySelection() const
{
    return HasSelection() ? std::make_shared<CSelection>(*GetSelection())
                          : std::make_shared<CSelection>(m_picture.Document().GetCanvasSize());
}

bool CEditSelection::Change(
    const std::function<std::optional<SelectionPtr>()>& make, std::shared_ptr<const PixelTargetingMaskParams> targeting)
{
    ShowInstead({});
    CUndoRedoParamSelection record(Str(26148, "Selection"));
    record.targeting = std::move(targeting);
    return m_picture.Document().GetLayerCount() > 0 && m_history.Record(record, [&] {
        const std::optional<SelectionPtr> made = make();
        if (!made)
            return false;
        m_picture.RestoreSelection(*made && !(*made)->IsEmpty() ? *made : nullptr);
        record.mask = HasSelection() ? GetSelection()->GetMask() : CDIBPtr();
        return true;
    });
}

bool CEditSelection::ChangeCopy(const std::function<void(CSelection&)>& change)
{
    return Change([&]() -> std::optional<SelectionPtr> {
        const auto copy = CopySelection();
        if (!copy->GetMask())
            return {};
        change(*copy);
        return copy;
    });
}

bool CEditSelection::SetSelection(SelectionPtr selection)
{
    if (selection && !selection->GetMask()) // there was no memory for it
        return Change([] { return std::optional<SelectionPtr>(); });
    if (selection && selection->GetSize() != m_picture.Document().GetCanvasSize())
        return SetSelectionMask(selection->GetMask());
    return Change([&] { return std::optional(selection); });
}

bool CEditSelection::SetSelectionMask(const CDIBPtr& mask, std::shared_ptr<const PixelTargetingMaskParams> targeting)
{
    const auto make = [&]() -> std::optional<SelectionPtr> {
        const CDIBPtr fitted = FitMask(mask, m_picture.Document().GetCanvasSize(), FormatGray8);
        const SelectionPtr made = fitted ? std::make_shared<const CSelection>(fitted) : nullptr;
        return (made ? bool(made->GetMask()) : !mask) ? std::optional(made) : std::nullopt;
    };
    return Change(make, std::move(targeting));
}

bool CEditSelection::SelectAll()
{
    return ChangeCopy([](CSelection& selection) { selection.SelectAll(); });
}

bool CEditSelection::Deselect()
{
    return HasSelection() && SetSelection({});
}

bool CEditSelection::InvertSelection()
{
    return ChangeCopy([](CSelection& selection) { selection.Invert(); });
}

bool CEditSelection::CombineMaskWithSelection(const CDIBPtr& mask, MaskCombine how)
{
    return Change([&]() -> std::optional<SelectionPtr> {
        const auto copy = CopySelection();
        const CDIBPtr fitted = FitMask(mask, m_picture.Document().GetCanvasSize(), FormatGray8);
        if (!copy->GetMask() || !fitted)
            return {};
        CombineInto(*copy->GetMask(), *fitted, how);
        copy->Update();
        return copy;
    });
}

bool CEditSelection::CombineMaskWithSelection(int index, MaskCombine how)
{
    const CEMMultiLayerManager& document = m_picture.Document();
    return document.HasLayerMask(index) && m_history.PrepareStep()
        && CombineMaskWithSelection(document.GetLayerImage(index, EditTarget::Mask), how);
}

bool CEditSelection::DeleteSelected()
{
    if (!m_history.PrepareStep())
        return false;
    const EditState state = m_picture.GetState();
    const CDIBPtr pixels = state.GetTargetPixels().GetVersion();
    if (!pixels || !state.selection)
        return false;
    const int index = state.document.GetSelectedLayerIndex();
    CUndoRedoParamDeleteSelected record(Str(26322, "Clear selection"), index);
    record.target = state.GetTarget();
    return m_history.Record(record, [&] {
        const CDIBPtr rest = state.selection->CopyMask();
        const CDIBPtr source = state.GetTarget() == EditTarget::Mask ? pixels : IP_ConvertToAlphaFormat(pixels);
        const CDIBPtr result = rest && source && IP_InvertGray(rest) ? IP_MultiplyAlphaByMask(source, rest) : CDIBPtr();
        if (result)
            m_picture.Document().SetLayerImage(result, index, state.GetTarget(), false);
        return bool(result);
    });
}

void CEditSelection::ShowInstead(SelectionPtr trial)
{
    if (std::exchange(m_pTrial, trial) || trial)
        Q_EMIT ShownSelectionChanged();
}

void CEditSelection::SetOptions(const FilterOptions& options)
{
    const FilterOptions before = std::exchange(m_options, options);
    m_options.opacity = std::clamp(options.opacity, 0, 100);
    m_options.featherPercent = std::clamp(options.featherPercent, 0, 100);
    if (before.featherPercent != m_options.featherPercent)
        Refeather();
    if (before != m_options)
        Q_EMIT LimitsChanged();
}

void CEditSelection::ResetOptions()
{
    m_options = {.useSelection = m_options.useSelection, .featherPercent = m_options.featherPercent};
    SetPixelTargeting({});
}

void CEditSelection::SetPixelTargeting(PixelTargeting targeting)
{
    m_targeting = std::move(targeting);
    Q_EMIT LimitsChanged();
}

void CEditSelection::Refeather()
{
    m_pFeathered
        = HasSelection() ? std::make_shared<CFeatheredMask>(GetSelection()->GetMask(), GetFeatherRadius()) : nullptr;
}

int CEditSelection::GetFeatherRadius() const
{
    return FeatherRadius(m_picture.Document().GetCanvasSize(), m_options.featherPercent);
}

FilterLimits CEditSelection::GetLimits() const
{
    return {
        .options = m_options, .selection = m_options.useSelection ? m_pFeathered : nullptr, .targeting = m_targeting};
}

CDIBPtr CEditSelection::GetToolSelectionMask() const
{
    return m_pFeathered ? m_pFeathered->Get(GetSelection()->GetSize()) : CDIBPtr();
}

RenderingParams CEditSelection::GetRenderingParams() const
{
    return {m_options.blendMode, m_options.opacity, m_options.useSelection,
        HasSelection() ? GetFeatherRadius() / GetSelection()->GetMask()->GetDiagonal() : 0};
}

} // namespace orv
