#include "Common/LayerEngine/CLayerEffectStack.h"

namespace orv {

CLayerEffect CLayerEffectStack::GetEffect(LayerEffectType type) const
{
    const CLayerEffect all[] = {innerGlow, innerShadow, bevel, outline, blur, dropShadow};
    return all[std::clamp(int(type), 0, LayerEffectCount - 1)];
}

void CLayerEffectStack::SetEffect(const CLayerEffect& effect)
{
    const auto places = std::tie(innerGlow, innerShadow, bevel, outline, blur, dropShadow);
    std::visit([&]<typename Kind>(const Kind& given) { std::get<Kind&>(places) = given; }, effect);
}

bool CLayerEffectStack::IsActive(LayerEffectType type) const
{
    return std::visit([](const auto& effect) { return effect.active; }, GetEffect(type));
}

void CLayerEffectStack::SetActive(LayerEffectType type, bool active)
{
    CLayerEffect changed = GetEffect(type);
    std::visit([active](auto& effect) { effect.active = active; }, changed);
    SetEffect(changed);
}

bool CLayerEffectStack::HasActiveEffect() const
{
    return innerGlow.active || innerShadow.active || bevel.active || outline.active || blur.active || dropShadow.active;
}

} // namespace orv
