// CSurroundEffect: the base of effects in which a pixel depends on those around it, near or far.
//
// What is near comes with the tile, by MapOutputRectToInputRect. What is far comes from a reduced copy of the whole
// input, made in Prepare and kept in the cache. Pixel (0, 0) of such a copy lies at the picture's first pixel.
#pragma once

#include "Common/PImage/Effects/CEffectCache.h"

#include <QSizeF>

namespace orv {

class CSurroundEffect : public CPixelEffect {
public:
    // Without one, each rendering looks at the whole input again.
    void SetCache(std::shared_ptr<CEffectCache> cache) { m_cache = std::move(cache); }

    // For radii that are a part of the picture's size. Needed only when a part of the picture is passed for the whole.
    void SetImageSize(QSizeF size) { m_imageSize = size; }

    [[nodiscard]] bool PrepareForRender(const QRect& image, const Progress& progress) final;

protected:
    [[nodiscard]] virtual bool Prepare(const Progress& progress) = 0;

    [[nodiscard]] const QRect& Image() const { return m_image; }
    [[nodiscard]] float Diagonal() const;

    [[nodiscard]] Planes Cached(
        std::string_view name, std::vector<float> settings, const std::function<Planes()>& make);

    // The means, over squares of `factor` (a power of two up to 64), of the `count` planes that `derive` makes of each
    // tile of the input. None when stopped.
    [[nodiscard]] Planes Reduce(int factor, size_t count, const std::function<Planes(const EffectTile&)>& derive,
        const Progress& progress) const;
    [[nodiscard]] Planes ReduceColours(int factor, const Progress& progress); // all four planes; cached

    // A tile's plane, and an area, counted from the picture's first pixel like the reduced copies.
    [[nodiscard]] CPlane PlaneOf(const EffectTile& tile, int plane) const;
    [[nodiscard]] QRect InPicture(const QRect& area) const { return area.translated(-m_image.topLeft()); }

    // An effect that this one consists of works on the same input, which is so computed only once.
    [[nodiscard]] bool PrepareInner(CSurroundEffect& inner, const Progress& progress) const;
    [[nodiscard]] static CScratchTile RenderInner(
        const CPixelEffect& inner, const QRect& area, const EffectTile& input);

private:
    std::shared_ptr<CEffectCache> m_cache;
    QSizeF m_imageSize;
    QRect m_image;
};

// Its input inside the picture, and outside the edges going on.
class CEdgeExtension : public CPixelEffect {
public:
    [[nodiscard]] QRect MapOutputRectToInputRect(size_t input, const QRect& output) const override;
    [[nodiscard]] bool PrepareForRender(const QRect& image, const Progress& progress) override;
    void RenderTile(const EffectTile& output, std::span<const EffectTile> inputs) const override;

private:
    QRect m_image;
};

} // namespace orv
