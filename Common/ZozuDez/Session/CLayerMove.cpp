#include "Common/ZozuDez/Session/CLayerMove.h"

#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Filters/Geometry/CTransform.h"
#include "Common/PImage/Masks.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"

namespace orv {

namespace {

CDIBPtr Transformed(const CDIBPtr& mask, const QTransform& transform, QSize canvas)
{
    CTransformParams params;
    params.m_matrix = transform;
    params.m_outputSize = canvas;
    return mask ? CTransform().Apply(mask, params) : mask;
}

// Nothing when it is where it was.
std::optional<QTransform> NewPlace(const CEMLayer& layer, const CEMLayer* before)
{
    if (layer.HasAttachedLayer())
        return layer.GetAttachedLayerTransform();
    if (layer.IsTextLayer()) {
        const QTransform place = layer.GetProperties().text->GetTransform() * layer.GetTransform();
        const bool isSame = before && before->IsTextLayer() && before->GetProperties().text->GetTransform() == place;
        return isSame ? std::nullopt : std::optional(place);
    }
    const QTransform start = layer.IsRestored() ? layer.GetArchive()->GetTransform() : QTransform();
    return layer.GetTransform() == start ? std::nullopt : std::optional(layer.GetTransform());
}

} // namespace

CLayerMove::CLayerMove(CEditHistory& history)
    : m_picture(history.GetPicture())
    , m_step(history)
{
}

bool CLayerMove::DropLiftedPixels(int index)
{
    const auto& document = m_picture.GetLayerManager();
    const CEMLayer layer = *document->GetLayer(index);
    const QTransform place = layer.GetAttachedLayerTransform();
    const QSize canvas = document->GetCanvasSize();
    const SelectionPtr selection = m_picture.GetSelection();
    const CDIBPtr where = Transformed(selection ? selection->GetMask() : CDIBPtr(), place, canvas);
    if (selection && !where)
        return false;

    if (layer.IsImageLayer()) {
        const CDIBPtr merged = CEMLayerRenderer(document).MergeSubLayer(index, true, true);
        if (!merged)
            return false;
        document->SetLayerImage(merged, index, EditTarget::Image, false);
    }
    if (const CDIBPtr lifted = layer.GetAttachedLayer()->GetMask(); lifted && where && layer.HasMask()) {
        const CDIBPtr mask = CDIBFactory::GetInstance()->Clone(layer.GetMask());
        if (!mask || !IP_CopyMasked(mask, Transformed(lifted, place, canvas), where))
            return false;
        document->SetLayerImage(mask, index, EditTarget::Mask, false);
    }
    document->RemoveSubLayer(index);
    m_picture.RestoreSelection(MakeSelection(where));
    return true;
}

CLayerMove::Outcome CLayerMove::ApplyMoveToolTransforms()
{
    if (!IsOpen())
        return Outcome::Unmoved;
    CEMMultiLayerManager& document = *m_picture.GetLayerManager();
    const DocumentState state = document.GetState();
    const DocumentState& before = m_step.GetStateBefore().document;
    CUndoRedoParamMove record(Str(27836, "Move"), state.GetSelectedLayerIndex());
    record.canvasSize = state.GetCanvasSize();
    bool isDone = true;
    for (int index = 0; isDone && index < state.GetLayerCount(); ++index) {
        const CEMLayer& layer = *state.Find(index);
        const std::optional<QTransform> place = NewPlace(layer, before.Find(before.IndexOfLayer(layer.GetId())));
        if (!place) {
            document.ChangeLayer(index, [](CEMLayer& unmoved) { unmoved.DiscardRestoredArchive(); });
            continue;
        }
        record.layers.push_back({index, *place, layer.HasAttachedLayer()});
        if (layer.HasAttachedLayer())
            isDone = DropLiftedPixels(index);
        else {
            CEMLayer baked = layer; // not under the document's lock: the view goes on drawing
            isDone = baked.BakeTransform(record.canvasSize, document.GetArchiveFolder());
            document.ChangeLayer(index, [&](CEMLayer& moved) { moved = baked; });
        }
    }
    if (!isDone || record.layers.empty()) {
        m_step.Cancel();
        return isDone ? Outcome::Unmoved : Outcome::Failed;
    }
    m_step.Commit(record);
    return Outcome::Recorded;
}

} // namespace orv
