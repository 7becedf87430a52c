#include "Common/ZozuDez/Undo/EditState.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/CSelection.h"

namespace orv {

EditState EditState::Of(const IUndoRedoStateCB& session)
{
    EditState state{.document = session.GetLayerManager()->GetState(), .selection = session.GetSelection()};
    for (CEMLayer& layer : state.document.layers) {
        layer.DiscardRestoredArchive();
        layer.SetPreview(EditTarget::Image, {});
        layer.SetPreview(EditTarget::Mask, {});
    }
    return state;
}

void EditState::PutInto(IUndoRedoStateCB& session) &&
{
    session.GetLayerManager()->SetState(std::move(document));
    session.RestoreSelection(std::move(selection));
}

EditTarget EditState::GetTarget() const
{
    const CEMLayer* layer = document.Find(document.GetSelectedLayerIndex());
    const bool isMask
        = layer && layer->HasMask() && (layer->IsAdjustmentLayer() || document.editTarget == EditTarget::Mask);
    return isMask ? EditTarget::Mask : EditTarget::Image;
}

CDIBAndCachedVersions EditState::GetTargetPixels() const
{
    const CEMLayer* layer = document.Find(document.GetSelectedLayerIndex());
    if (!layer || (GetTarget() == EditTarget::Image && !layer->IsImageLayer()))
        return {};
    return layer->GetPixels(GetTarget());
}

SelectionPtr MakeSelection(const CDIBPtr& mask)
{
    const auto selection = mask ? std::make_shared<const CSelection>(mask) : nullptr;
    return selection && !selection->IsEmpty() ? selection : nullptr;
}

std::vector<Guideline> MapGuidelines(std::vector<Guideline> guides, const QTransform& geometry)
{
    if (geometry.type() > QTransform::TxScale || geometry.m11() <= 0 || geometry.m22() <= 0)
        return guides;
    for (Guideline& guide : guides) {
        const QPoint point = geometry.map(QPoint(guide.position, guide.position));
        guide.position = guide.isHorizontal ? point.y() : point.x();
    }
    return guides;
}

} // namespace orv
