#include "Common/PImage/Effects/Detail/CD2DEffectLCE.h"

#include "Common/PImage/Effects/TilePixels.h"

#include <cmath>

namespace orv {

namespace {

// The same colour at another brightness. One that can't be that bright grows paler instead of changing its hue.
TileColour WithLuma(TileColour colour, float from, float to)
{
    const float factor = to / std::max(from, 1e-6F);
    const float kept = std::min((1 - to) / std::max(colour.Most() * factor - to, 1e-6F), 1.0F);
    return EachChannel([=](float value) { return Mix(to, value * factor, kept); }, colour);
}

} // namespace

bool CD2DEffectLCE::Prepare(const Progress& progress)
{
    m_base.SetRadius(Diagonal() * 0.05F);
    return IsNeutral() || PrepareInner(m_base, progress);
}

void CD2DEffectLCE::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    if (IsNeutral())
        return;
    const auto corrected = [up = 4 * m_brightening, down = 3 * m_darkening](TileColour colour, TileColour base) {
        const float own = colour.Brightness(), around = Limited(base.green);
        const float lifted = own + (1 - std::sqrt(around)) * up * own * (1 - own);
        return WithLuma(colour, own, Limited(lifted - around * around * down * lifted * (1 - lifted)));
    };
    MixTiles(output, inputs[0], RenderInner(m_base, output.area, inputs[0]), corrected);
}

} // namespace orv
