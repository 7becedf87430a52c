#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"

namespace orv {

bool IsLayerCommandEnabled(LayerCommand command, const LayerCommandFacts& facts)
{
    const DocumentState& document = facts.document;
    const int index = document.GetSelectedLayerIndex();
    const CEMLayer *layer = document.Find(index), *below = document.Find(index - 1);
    if (!layer || !facts.isIdle)
        return false;
    const auto count = [&](const auto& holds) { return std::ranges::count_if(document.layers, holds); };
    const auto countSelected = [&](const auto& holds) {
        return count([&](const CEMLayer& one) { return one.IsSelected() && std::invoke(holds, one); });
    };
    const auto isVisible = [](const CEMLayer& one) { return one.GetProperties().visible; };

    const auto selected = count(&CEMLayer::IsSelected);
    const bool isOne = selected == 1;
    const bool showsMask = layer->HasMask() && layer->GetProperties().maskShown;
    const bool isFree = isOne && !facts.isPlacing && !showsMask;

    switch (command) {
    case LayerCommand::AddLayer:
    case LayerCommand::ShowOrHideAll:
        return true;
    case LayerCommand::Rename:
    case LayerCommand::ToggleVisibility:
    case LayerCommand::Effects:
        return isOne;
    case LayerCommand::ToggleClipping:
        return isOne && layer->IsAdjustmentLayer();
    case LayerCommand::Duplicate:
    case LayerCommand::FillMask:
        return isFree;
    case LayerCommand::Delete:
        return !facts.isPlacing && !showsMask
            && count(&CEMLayer::IsImageLayer) > countSelected(&CEMLayer::IsImageLayer);
    case LayerCommand::MergeDown:
        return isOne && !facts.isPlacing && below && below->IsImageLayer() && isVisible(*layer) && isVisible(*below);
    case LayerCommand::Flatten:
        return isFree && document.GetLayerCount() > 1;
    case LayerCommand::RasterizeText:
        return countSelected(&CEMLayer::IsTextLayer) == selected;
    case LayerCommand::SplitFrequencies:
        return isOne && !facts.isPlacing && layer->IsImageLayer() && document.editTarget == EditTarget::Image;
    case LayerCommand::AlignOrBlend:
        return countSelected([&](const CEMLayer& one) { return isVisible(one) && one.IsImageLayer(); }) > 1
            && countSelected(&CEMLayer::IsAdjustmentLayer) == 0 && !layer->IsTextLayer();
    case LayerCommand::FocusStackOrHDR:
        return !facts.isPlacing && document.GetLayerCount() > 1;
    case LayerCommand::AddMask:
        return isFree && !layer->HasMask();
    case LayerCommand::MaskFromSelection:
        return isFree && !layer->HasMask() && facts.hasSelection;
    case LayerCommand::InvertMask:
    case LayerCommand::ToggleMask:
        return isFree && layer->HasMask();
    case LayerCommand::DeleteMask:
        return isFree && layer->HasMask() && !layer->IsAdjustmentLayer();
    case LayerCommand::CombineMaskWithSelection:
        return isOne && layer->HasMask();
    }
    return false;
}

} // namespace orv
