#include "Common/PImage/Effects/Detail/CD2DEffectGaussianBlur.h"

#include "Common/PImage/Effects/PlaneFilters.h"

namespace orv {

QRect CD2DEffectGaussianBlur::MapOutputRectToInputRect(size_t /*input*/, const QRect& output) const
{
    return m_reduction > 1 ? QRect() : Grown(output, ReachOf(m_weights));
}

bool CD2DEffectGaussianBlur::Prepare(const Progress& progress)
{
    // Steps of four: a slider then seldom needs another copy.
    constexpr float widestDirect = 8;
    m_reduction = m_deviation <= widestDirect ? 1 : m_deviation <= 4 * widestDirect ? 4 : 16;
    m_weights = GaussianWeights(m_deviation / float(m_reduction));
    if (m_reduction == 1)
        return true;

    m_blurredCopy = Cached("blurred colours", {m_deviation}, [&] {
        Planes planes = ReduceColours(m_reduction, progress);
        for (CPlane& plane : planes)
            plane = Blurred(plane, m_weights, plane.Area());
        return planes;
    });
    return !m_blurredCopy.empty();
}

void CD2DEffectGaussianBlur::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    for (int plane = 0; plane < 4; ++plane)
        if (m_reduction > 1)
            Enlarge(m_blurredCopy[size_t(plane)], m_reduction, PlaneOf(output, plane));
        else if (inputs[0].planes != output.planes) // else it has no width, and works in place
            Blur(CPlane(inputs[0], plane), m_weights, CPlane(output, plane));
}

} // namespace orv
