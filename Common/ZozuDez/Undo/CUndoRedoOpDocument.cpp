#include "Common/ZozuDez/Undo/CUndoRedoOpDocument.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CSelection.h"

namespace orv {

namespace {

constexpr std::array Targets{EditTarget::Image, EditTarget::Mask};

std::vector<uint64_t> IdsOf(const DocumentState& document, bool onlySelected = false)
{
    std::vector<uint64_t> ids;
    for (const CEMLayer& layer : document.layers)
        if (!onlySelected || layer.IsSelected())
            ids.push_back(layer.GetId());
    return ids;
}

const CEMLayer* FindLayer(const DocumentState& document, uint64_t id)
{
    return document.Find(document.IndexOfLayer(id));
}

// What is selected and shown is no part of a step.
void CopyDisplay(const CEMLayer& from, CEMLayer& to)
{
    to.SetSelected(from.IsSelected());
    to.SetEditingMask(from.IsEditingMask() && to.HasMask());
    to.Properties().maskShown = from.GetProperties().maskShown && to.HasMask();
}

bool IsSameLayer(CEMLayer one, CEMLayer other)
{
    CopyDisplay(other, other);
    CopyDisplay(other, one);
    return one == other;
}

} // namespace

CUndoRedoOpDocument::CUndoRedoOpDocument(IUndoRedoStateCB& session, const EditState& before, const EditState& after)
    : m_session(session)
    , m_other(Compare(before, after))
    , m_before{IdsOf(before.document, true), before.document.editTarget, before.document.guidelines}
    , m_after{IdsOf(after.document, true), after.document.editTarget, after.document.guidelines}
    , m_geometry(after.geometry)
{
}

CUndoRedoOpDocument::Difference CUndoRedoOpDocument::Compare(const EditState& other, const EditState& present)
{
    Difference difference;
    if (IdsOf(other.document) != IdsOf(present.document))
        difference.order = IdsOf(other.document);
    if (other.document.canvasSize != present.document.canvasSize)
        difference.canvasSize = other.document.canvasSize;
    if (other.document.pixelFormat != present.document.pixelFormat)
        difference.pixelFormat = other.document.pixelFormat;
    if (other.selection != present.selection)
        difference.selection = other.selection ? KeepPixels(other.selection->GetMask()) : nullptr;

    for (const CEMLayer& layer : other.document.layers) {
        const CEMLayer* now = FindLayer(present.document, layer.GetId());
        if (now && IsSameLayer(layer, *now))
            continue;
        difference.hasOtherMasks |= now && now->HasMask() != layer.HasMask();
        KeptLayer kept{.layer = layer};
        for (const EditTarget target : Targets) {
            KeptPixels& pixels = kept.pixels[size_t(target)];
            pixels.areUnchanged = now && now->GetPixels(target) == layer.GetPixels(target);
            if (const CDIBPtr buffer = layer.GetPixels(target).GetVersion();
                !pixels.areUnchanged && !WhichBlank(buffer))
                pixels.kept = KeepPixels(buffer);
            if (pixels.areUnchanged || pixels.kept)
                kept.layer.ReplacePixels(target, {});
        }
        difference.layers.emplace(layer.GetId(), std::move(kept));
    }
    return difference;
}

Result<CEMLayer> CUndoRedoOpDocument::MakeLayer(const KeptLayer& kept, const CEMLayer* present)
{
    CEMLayer layer = kept.layer;
    for (const EditTarget target : Targets) {
        const KeptPixels& pixels = kept.pixels[size_t(target)];
        if (pixels.areUnchanged && !present)
            return Failure("a layer has left the document without a step");
        if (pixels.areUnchanged)
            layer.ReplacePixels(target, present->GetPixels(target));
        else if (const Result<CDIBPtr> buffer = GetKeptPixels(pixels.kept); !buffer)
            return tl::unexpected(buffer.error());
        else if (*buffer)
            layer.ReplacePixels(target, CDIBAndCachedVersions(*buffer));
    }
    if (present)
        CopyDisplay(*present, layer);
    return layer;
}

Result<EditState> CUndoRedoOpDocument::MakeOther(EditState state) const
{
    std::vector<CEMLayer> layers;
    for (const uint64_t id : m_other.order.value_or(IdsOf(state.document))) {
        const CEMLayer* present = FindLayer(state.document, id);
        if (const auto kept = m_other.layers.find(id); kept != m_other.layers.end()) {
            Result<CEMLayer> layer = MakeLayer(kept->second, present);
            if (!layer)
                return tl::unexpected(layer.error());
            layers.push_back(std::move(*layer));
        } else if (present)
            layers.push_back(*present);
    }
    state.document.layers = std::move(layers);
    state.document.canvasSize = m_other.canvasSize.value_or(state.document.canvasSize);
    state.document.pixelFormat = m_other.pixelFormat.value_or(state.document.pixelFormat);

    if (m_other.selection) {
        const Result<CDIBPtr> mask = GetKeptPixels(*m_other.selection);
        state.selection = mask ? MakeSelection(*mask) : nullptr;
        if (*m_other.selection && !state.selection)
            return Failure("the selection can't be brought back");
    }
    return state;
}

void CUndoRedoOpDocument::Surround(DocumentState& document, UndoDirection direction) const
{
    const bool isUndo = direction == UndoDirection::Undo;
    const Surroundings &from = isUndo ? m_after : m_before, &to = isUndo ? m_before : m_after;
    if (m_other.order || m_other.hasOtherMasks) {
        document.editTarget = to.target;
        for (CEMLayer& layer : document.layers)
            layer.SetSelected(std::ranges::count(to.selectedLayers, layer.GetId()) > 0);
        if (CEMLayer* top = document.Find(document.GetSelectedLayerIndex()))
            top->SetEditingMask(to.target == EditTarget::Mask);
    }
    // Mapping rounds; guides that nobody has touched since come back exactly.
    if (!m_geometry.isIdentity())
        document.guidelines = document.guidelines == from.guides
            ? to.guides
            : MapGuidelines(document.guidelines, isUndo ? m_geometry.inverted() : m_geometry);
}

Result<> CUndoRedoOpDocument::Execute(UndoDirection direction)
{
    const EditState present = EditState::Of(m_session);
    Result<EditState> other = MakeOther(present);
    if (!other)
        return tl::unexpected(other.error());
    Surround(other->document, direction);
    m_other = Compare(present, *other);
    std::move(*other).PutInto(m_session);
    return {};
}

CacheDIBs CUndoRedoOpDocument::GetCacheDIBs() const
{
    CacheDIBs all;
    for (const auto& [id, layer] : m_other.layers)
        for (const KeptPixels& pixels : layer.pixels)
            if (pixels.kept)
                all.push_back(pixels.kept);
    if (m_other.selection && *m_other.selection)
        all.push_back(*m_other.selection);
    return all;
}

bool CUndoRedoOpDocument::HoldsOnlyProperties() const
{
    return !m_other.order && !m_other.canvasSize && !m_other.pixelFormat && !m_other.selection
        && std::ranges::all_of(m_other.layers,
            [](const auto& entry) { return std::ranges::all_of(entry.second.pixels, &KeptPixels::areUnchanged); });
}

bool CUndoRedoOpDocument::Absorb(IUndoRedoOperation& next)
{
    auto* later = dynamic_cast<CUndoRedoOpDocument*>(&next);
    if (!later || !HoldsOnlyProperties() || !later->HoldsOnlyProperties())
        return false;
    m_other.layers.merge(later->m_other.layers); // of a layer that both changed, ours is the older state
    return true;
}

} // namespace orv
