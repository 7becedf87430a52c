#include "Common/PImage/Effects/Detail/CD2DEffectClarity.h"

#include "Common/PImage/Effects/TilePixels.h"

#include <cmath>

namespace orv {

namespace {

float Screened(float value)
{
    return value * (2 - value);
}

// As the W3C has it.
float SoftLight(float below, float above)
{
    const float lifted = below <= 0.25F ? ((16 * below - 12) * below + 4) * below : std::sqrt(std::max(below, 0.0F));
    return above <= 0.5F ? below - (1 - 2 * above) * below * (1 - below) : below + (2 * above - 1) * (lifted - below);
}

} // namespace

QRect CD2DEffectClarity::MapOutputRectToInputRect(size_t input, const QRect& output) const
{
    return m_pBase ? output | m_pBase->MapOutputRectToInputRect(input, output) : output;
}

bool CD2DEffectClarity::Prepare(const Progress& progress)
{
    m_pBase = nullptr;
    if (m_clarity == 0 && m_orton == 0 && m_softLight == 0)
        return true;
    const float radius = Diagonal() * m_radius;
    m_toneMap.SetLuminanceMode(false);
    m_toneMap.SetMultiscaleLevels(m_clarity > 0 ? 4 : 1);
    m_toneMap.SetRadius(radius);
    m_blur.SetStandardDeviation(radius / 2);
    m_pBase = m_keepsEdges ? static_cast<CSurroundEffect*>(&m_toneMap) : &m_blur;
    return PrepareInner(*m_pBase, progress);
}

void CD2DEffectClarity::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    if (!m_pBase)
        return;
    // A base that keeps edges leaves less to work with. At -1 all texture is gone; more would turn it round.
    const float strength = m_clarity * (m_keepsEdges && m_clarity > 0 ? 1.25F : 1);
    const float narrowness = 1 / (m_tonalWidth * m_tonalWidth + 0.005F), orton = m_orton, softLight = m_softLight;
    const auto mixed = [=](TileColour colour, TileColour base) {
        const float level = base.Brightness(), away = (level - 0.5F) * (level - 0.5F) * narrowness;
        const float midtone = 1 / (1 + away + away * away / 2);
        const auto glowing = [=](float value, float smooth) {
            value = Limited(value);
            value = Mix(value, Screened(value) * Screened(smooth), orton);
            return Mix(value, SoftLight(value, smooth), softLight);
        };
        return EachChannel(glowing, colour.Plus(strength * midtone * (colour.Brightness() - level)), base);
    };
    MixTiles(output, inputs[0], RenderInner(*m_pBase, output.area, inputs[0]), mixed);
}

} // namespace orv
