#include "Common/PImage/Effects/Detail/CD2DEffectDehaze.h"

#include "Common/PImage/Effects/PlaneFilters.h"
#include "Common/PImage/Effects/TilePixels.h"

namespace orv {

namespace {

constexpr int VeilReduction = 16;
constexpr float MostRemoved = 0.7F, LeastTransmission = 0.2F, DimmestAir = 0.8F;

} // namespace

QRect CD2DEffectDehaze::MapOutputRectToInputRect(size_t /*input*/, const QRect& output) const
{
    int reach = 0;
    for (const auto& weights : m_clarityWeights)
        reach += ReachOf(weights);
    return Grown(output, reach);
}

Planes CD2DEffectDehaze::MakeVeil(const Progress& progress)
{
    Planes colours = ReduceColours(VeilReduction, progress);
    if (colours.empty())
        return {};
    const QRect area = colours[0].Area();
    for (CPlane& plane : colours)
        plane = Blurred(plane, GaussianWeights(Diagonal() / 960), area);
    const auto least = [](float red, float green, float blue, float alpha) {
        return TileColour{red, green, blue}.Least() / std::max(alpha, 1e-6F);
    };
    return {Combined(area, least, colours[0], colours[1], colours[2], colours[3])};
}

bool CD2DEffectDehaze::Prepare(const Progress& progress)
{
    m_clarityWeights.clear();
    if (m_amount == 0)
        return true;
    const int levels = m_qualityLevel + 2;
    m_base.SetRadius(Diagonal() / 80 * float(levels));
    m_base.SetLuminanceMode(false);
    m_base.SetMultiscaleLevels(levels);
    if (!PrepareInner(m_base, progress))
        return false;

    const Planes veil = Cached("veil", {Diagonal()}, [&] { return MakeVeil(progress); });
    if (veil.empty())
        return false;
    m_veil = veil[0];
    m_airlight = DimmestAir;
    for (int y = 0; y < m_veil.Area().height(); ++y)
        m_airlight = std::max(m_airlight, *std::max_element(m_veil.Row(y), m_veil.Row(y) + m_veil.Width()));

    for (int level = 0; m_qualityLevel > 0 && level < levels; ++level)
        m_clarityWeights.push_back(GaussianWeights(RadiusOfLevel(Diagonal() / 800 * float(levels), level, levels) / 4));
    return true;
}

// Each level needs neighbours, so the plane shrinks to the tile on the way.
CPlane CD2DEffectDehaze::WithClarity(CPlane luma, const CPlane& veil) const
{
    const auto boosted = [amount = m_amount / 2 / float(m_clarityWeights.size())](
                             float own, float soft, float haze) { return own + amount * haze * (own - soft); };
    for (const auto& weights : m_clarityWeights) {
        const QRect area = Grown(luma.Area(), -ReachOf(weights));
        luma = Combined(area, boosted, luma, Blurred(luma, weights, area), veil);
    }
    return luma;
}

void CD2DEffectDehaze::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    if (m_amount == 0)
        return;
    const EffectTile& input = inputs[0];
    const CPlane veil = Enlarged(m_veil, VeilReduction, InPicture(input.area)).Translated(Image().topLeft());
    const auto cleared
        = [air = m_airlight, amount = MostRemoved * m_amount](TileColour colour, TileColour base, float haze) {
              const float gain = 1 / std::max(LeastTransmission, 1 - amount * std::min(base.Least(), haze) / air);
              return EachChannel([=](float value) { return (value - air) * gain + air; }, colour);
          };
    MixTiles(input, input, RenderInner(m_base, input.area, input), cleared, veil);
    if (m_clarityWeights.empty())
        return;

    const auto withLuma
        = [](TileColour colour, TileColour /*same*/, float luma) { return colour.Plus(luma - colour.Brightness()); };
    MixTiles(output, input, input, withLuma, WithClarity(LumaOf(input, input.area), veil));
}

} // namespace orv
