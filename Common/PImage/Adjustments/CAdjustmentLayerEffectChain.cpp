#include "Common/PImage/Adjustments/CAdjustmentLayerEffectChain.h"

#include "Common/PImage/Effects/Detail/CSurroundEffect.h"

namespace orv {

std::shared_ptr<CPixelEffect> CAdjustmentLayerEffectChain::ApplyTo(const std::shared_ptr<CPixelEffect>& beneath) const
{
    const auto extended = std::make_shared<CEdgeExtension>();
    extended->SetInput(0, beneath);
    for (const auto& [effect, inputIndex] : items)
        if (inputIndex >= 0)
            effect->SetInput(size_t(inputIndex), extended);
    return items.empty() ? beneath : items.back().effect;
}

} // namespace orv
