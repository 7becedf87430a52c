// The plain pieces that the graph of a document is made of. Places are storage rows, as in all effects.
#pragma once

#include "Common/LayerEngine/Private/Drawing/CScaledPixels.h"
#include "Common/PImage/Effects/CPixelEffect.h"

#include <QTransform>

namespace orv {

class CTextLayerSettings;

using Node = std::shared_ptr<CPixelEffect>;

// A picture in the making. Without a node it is see-through.
struct Drawn {
    Node node;
    QRect bounds;  // outside it is see-through
    QRect changed; // since the last rendering

    // For what reaches that much further in all directions.
    void Spread(int pixels);
};

// Masks and shadows only have their fourth plane.
enum class Channels { All = 0, Alpha = 3 }; // the first plane in use

void ClearTile(const EffectTile& tile, Channels channels = Channels::All);

// A node that is written on the spot.
using TileFunction = std::function<void(const EffectTile& output, std::span<const EffectTile> inputs)>;
using AreaFunction = std::function<QRect(const QRect& output)>;
[[nodiscard]] Node MakeNode(const std::vector<Node>& inputs, TileFunction render, AreaFunction needs = {});
[[nodiscard]] AreaFunction WithNeighbours(int reach);

// Draws an area of a node into a tile that covers it.
void RenderInto(const CPixelEffect& node, const QRect& area, const EffectTile& output);

[[nodiscard]] Node MaskNode(std::shared_ptr<const CScaledPixels> mask); // its edges go on outside
[[nodiscard]] Drawn DrawText(std::shared_ptr<const CTextLayerSettings> text, const QTransform& toRendering);
[[nodiscard]] Drawn Transformed(const Drawn& picture, const QTransform& transform);

// Whoever asks for the same pixels twice finds them in the store, which is a new one unless it is given.
using PlaneStore = CTileStore<std::shared_ptr<void>>;
[[nodiscard]] Drawn Remembered(const Drawn& picture, std::shared_ptr<PlaneStore> store = {}, Channels = Channels::All);

// However wide, it reads no more than its surroundings: a stroke under a shadow stays a small matter.
[[nodiscard]] Drawn Blurred(const Drawn& picture, float deviation, Channels channels);

} // namespace orv
