// The loop of effects that make a pixel from the same pixel of their input and of a second tile.
#pragma once

#include "Common/PImage/Effects/CPlane.h"
#include "Common/PImage/Effects/Luma.h"

namespace orv {

// Not premultiplied.
struct TileColour {
    float red, green, blue;

    [[nodiscard]] float Brightness() const { return Luma(red, green, blue); }
    [[nodiscard]] float Least() const { return std::min(red, std::min(green, blue)); }
    [[nodiscard]] float Most() const { return std::max(red, std::max(green, blue)); }
    [[nodiscard]] TileColour Plus(float amount) const { return {red + amount, green + amount, blue + amount}; }
};

// `formula` of each channel of the colours.
template<typename Formula, typename... Colours>
[[nodiscard]] TileColour EachChannel(const Formula& formula, const Colours&... colours)
{
    return {formula(colours.red...), formula(colours.green...), formula(colours.blue...)};
}

// The pixels of a tile's row from a column on.
class CTileRow {
public:
    CTileRow(const EffectTile& tile, int x, int y)
        : m_red(tile.Row(0, y) + (x - tile.area.left()))
        , m_green(tile.Row(1, y) + (x - tile.area.left()))
        , m_blue(tile.Row(2, y) + (x - tile.area.left()))
        , m_alpha(tile.Row(3, y) + (x - tile.area.left()))
    {
    }

    [[nodiscard]] TileColour Colour(int i) const
    {
        const float factor = 1 / std::max(m_alpha[i], 1e-6F);
        return {m_red[i] * factor, m_green[i] * factor, m_blue[i] * factor};
    }
    // Takes the colours, cut to 0 to 1, and the alpha of `shape`.
    void Store(const std::array<const float*, 3>& colours, const CTileRow& shape, int count) const
    {
        const std::array to{m_red, m_green, m_blue};
        for (size_t plane = 0; plane < to.size(); ++plane)
            for (int i = 0; i < count; ++i)
                to[plane][i] = Limited(colours[plane][i]) * shape.m_alpha[i];
        if (m_alpha != shape.m_alpha)
            std::copy_n(shape.m_alpha, count, m_alpha);
    }

private:
    float *m_red, *m_green, *m_blue, *m_alpha;
};

// output = formula(the colour of input, that of other, the values of the planes), with the input's alpha. `input` may
// be the output's own memory.
template<typename Formula, typename... MorePlanes>
void MixTiles(const EffectTile& output, const EffectTile& input, const EffectTile& other, const Formula& formula,
    const MorePlanes&... planes)
{
    // By way of the stack, which the compiler knows to be nobody else's memory: only then it makes vectors of the loop.
    constexpr int piece = 256;
    const auto run = [formula](int count, CTileRow to, CTileRow from, CTileRow second, const auto*... values) {
        float red[piece], green[piece], blue[piece];
        for (int x = 0; x < count; ++x) {
            const TileColour colour = formula(from.Colour(x), second.Colour(x), values[x]...);
            red[x] = colour.red;
            green[x] = colour.green;
            blue[x] = colour.blue;
        }
        to.Store({red, green, blue}, from, count);
    };
    const QRect& area = output.area;
    for (int y = area.top(); y <= area.bottom(); ++y)
        for (int x = area.left(); x <= area.right(); x += piece)
            run(std::min(piece, area.right() + 1 - x), {output, x, y}, {input, x, y}, {other, x, y},
                planes.At(x, y)...);
}

// Not premultiplied either.
[[nodiscard]] inline CPlane LumaOf(const EffectTile& tile, const QRect& area)
{
    const auto luma = [](float red, float green, float blue, float alpha) {
        return Luma(red, green, blue) / std::max(alpha, 1e-6F);
    };
    return Combined(area, luma, CPlane(tile, 0), CPlane(tile, 1), CPlane(tile, 2), CPlane(tile, 3));
}

} // namespace orv
