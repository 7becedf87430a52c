// How the six effects of a layer are drawn.
#pragma once

#include "Common/LayerEngine/CLayerEffectStack.h"
#include "Common/LayerEngine/Private/Drawing/Nodes.h"

namespace orv {

// The layer has its opacity already; its outline gets no more than that.
[[nodiscard]] Drawn WithEffects(Drawn layer, const CLayerEffectStack& effects, float scale, float opacity);

} // namespace orv
