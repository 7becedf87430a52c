#include "Common/LayerEngine/DocumentState.h"

namespace orv {

const CEMLayer* DocumentState::Find(int index) const
{
    return index >= 0 && index < GetLayerCount() ? &layers[size_t(index)] : nullptr;
}

CEMLayer* DocumentState::Find(int index)
{
    return const_cast<CEMLayer*>(std::as_const(*this).Find(index));
}

int DocumentState::IndexOfLayer(uint64_t id) const
{
    const auto found = std::ranges::find(layers, id, &CEMLayer::GetId);
    return found == layers.end() ? -1 : int(found - layers.begin());
}

int DocumentState::GetSelectedLayerIndex() const
{
    int index = GetLayerCount() - 1;
    while (index >= 0 && !Find(index)->IsSelected())
        --index;
    return index;
}

QSize DocumentState::GetCanvasSize() const
{
    return canvasSize.isEmpty() ? ComputeCanvasSize() : canvasSize;
}

QSize DocumentState::ComputeCanvasSize() const
{
    QSize size(0, 0);
    for (const CEMLayer& layer : layers) {
        if (size.isEmpty())
            size = layer.GetSize();
        else if (!canvasFromFirstLayer && !layer.GetSize().isEmpty())
            size = size.boundedTo(layer.GetSize());
    }
    return size;
}

bool DocumentState::HasLayerWith16BitChannels() const
{
    return std::ranges::any_of(
        layers, [](const CEMLayer& layer) { return layer.IsImageLayer() && layer.Is16BitPerChannel(); });
}

int DocumentState::GetClippedLayerCount(int base) const
{
    const CEMLayer* layer = Find(base);
    if (!layer || layer->IsAdjustmentLayer() || layer->GetProperties().clipped)
        return 0;
    int top = base;
    while (Find(top + 1) && Find(top + 1)->GetProperties().clipped)
        ++top;
    return top - base;
}

bool DocumentState::IsEquivalentToSelectedImage() const
{
    if (layers.empty())
        return true;
    const CEMLayer* only = Find(layers.size() == 1 ? 0 : GetSelectedLayerIndex());
    const auto isVisible = [](const CEMLayer& layer) { return layer.GetProperties().visible; };
    return only && isVisible(*only) && std::ranges::count_if(layers, isVisible) == 1 && only->IsImageLayer()
        && only->GetProperties().opacity == 100 && !only->GetProperties().clipped && !only->HasMask()
        && !only->GetProperties().effects.HasActiveEffect() && only->GetTransform().isIdentity()
        && !only->HasAttachedLayer() && only->GetSize() == GetCanvasSize();
}

} // namespace orv
