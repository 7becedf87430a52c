// CColourEffect: the base of effects in which a pixel depends on nothing but its own colour. Alpha stays.
#pragma once

#include "Common/PImage/Effects/TilePixels.h"

namespace orv {

class CColourEffect : public CPixelEffect {
public:
    void RenderTile(const EffectTile& output, std::span<const EffectTile> /*in place*/) const final
    {
        if (!IsNeutral())
            ChangeColours(output);
    }

protected:
    // Neutral settings leave every bit as it is.
    [[nodiscard]] virtual bool IsNeutral() const { return false; }
    virtual void ChangeColours(const EffectTile& tile) const = 0;
};

// `formula` takes and gives a TileColour, and the values of `planes` at that pixel. What it gives is cut to 0 to 1.
template<typename Formula, typename... MorePlanes>
void MapTileColours(const EffectTile& tile, const Formula& formula, const MorePlanes&... planes)
{
    const auto ofOne
        = [formula](TileColour colour, TileColour /*same*/, auto... values) { return formula(colour, values...); };
    MixTiles(tile, tile, tile, ofOne, planes...);
}

} // namespace orv
