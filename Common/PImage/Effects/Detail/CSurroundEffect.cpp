#include "Common/PImage/Effects/Detail/CSurroundEffect.h"

#include "Common/PImage/Effects/PlaneFilters.h"

#include <cmath>

namespace orv {

bool CSurroundEffect::PrepareForRender(const QRect& image, const Progress& progress)
{
    m_image = image;
    return Prepare(progress);
}

float CSurroundEffect::Diagonal() const
{
    const QSizeF size = m_imageSize.isEmpty() ? QSizeF(m_image.size()) : m_imageSize;
    return float(std::hypot(size.width(), size.height()));
}

Planes CSurroundEffect::Cached(std::string_view name, std::vector<float> settings, const std::function<Planes()>& make)
{
    return m_cache ? m_cache->Get(name, m_image, std::move(settings), make) : make();
}

Planes CSurroundEffect::Reduce(
    int factor, size_t count, const std::function<Planes(const EffectTile&)>& derive, const Progress& progress) const
{
    const QRect area(0, 0, (m_image.width() + factor - 1) / factor, (m_image.height() + factor - 1) / factor);
    Planes reduced;
    for (size_t i = 0; i < count; ++i)
        reduced.emplace_back(area);

    // Tiles begin at whole squares, so each writes its own part.
    const auto take = [&](const EffectTile& tile) {
        const Planes derived = derive(tile);
        for (size_t i = 0; i < count; ++i) {
            CPlane part = derived[i].Translated(InPicture(tile.area).topLeft() - derived[i].Area().topLeft());
            for (int done = 1; done < factor; done *= 2)
                part = Halved(part);
            for (int y = part.Area().top(); y <= part.Area().bottom(); ++y)
                std::copy_n(part.Row(y), part.Width(), reduced[i].At(part.Area().left(), y));
        }
    };
    return RenderPrepared(*Inputs()[0], m_image, take, progress) ? reduced : Planes();
}

Planes CSurroundEffect::ReduceColours(int factor, const Progress& progress)
{
    const auto colours = [](const EffectTile& tile) { return Planes{{tile, 0}, {tile, 1}, {tile, 2}, {tile, 3}}; };
    return Cached("colours", {float(factor)}, [&] { return Reduce(factor, 4, colours, progress); });
}

CPlane CSurroundEffect::PlaneOf(const EffectTile& tile, int plane) const
{
    return CPlane(tile, plane).Translated(-m_image.topLeft());
}

bool CSurroundEffect::PrepareInner(CSurroundEffect& inner, const Progress& progress) const
{
    inner.SetInput(0, Inputs()[0]);
    inner.m_cache = m_cache;
    return inner.PrepareForRender(m_image, progress);
}

CScratchTile CSurroundEffect::RenderInner(const CPixelEffect& inner, const QRect& area, const EffectTile& input)
{
    CScratchTile result(area);
    inner.RenderTile(result, std::span(&input, 1));
    return result;
}

QRect CEdgeExtension::MapOutputRectToInputRect(size_t /*input*/, const QRect& output) const
{
    const auto inside = [this](QPoint at) {
        return QPoint(
            std::clamp(at.x(), m_image.left(), m_image.right()), std::clamp(at.y(), m_image.top(), m_image.bottom()));
    };
    return {inside(output.topLeft()), inside(output.bottomRight())};
}

bool CEdgeExtension::PrepareForRender(const QRect& image, const Progress& /*progress*/)
{
    m_image = image;
    return !image.isEmpty();
}

void CEdgeExtension::RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const
{
    if (inputs[0].area == output.area)
        return;
    for (int plane = 0; plane < 4; ++plane)
        Enlarge(CPlane(inputs[0], plane), 1, CPlane(output, plane));
}

} // namespace orv
