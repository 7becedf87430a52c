#include "Common/ZozuDez/Layers/LayerFacts.h"

namespace orv {

StackFacts::StackFacts(const DocumentState& document)
    : target(document.editTarget)
{
    for (const CEMLayer& layer : document.layers) {
        if (layer.IsSelected())
            selected.push_back(GetCount());
        layers.push_back(
            {layer.GetId(), layer.GetDisplayName(), layer.GetProperties(), layer.GetSize(), layer.GetTransform(),
                {layer.GetPixels(EditTarget::Image).GetStamp(), layer.GetPixels(EditTarget::Mask).GetStamp()}});
    }
}

int StackFacts::IndexOf(uint64_t id) const
{
    const auto found = std::ranges::find(layers, id, &LayerFacts::id);
    return found == layers.end() ? -1 : int(found - layers.begin());
}

} // namespace orv
