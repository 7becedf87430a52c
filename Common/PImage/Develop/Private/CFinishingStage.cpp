#include "Common/PImage/Develop/Private/CFinishingStage.h"

#include "Common/PImage/Blend/BlendImage.h"
#include "Common/PImage/Develop/Private/MovePixels.h"
#include "Common/PImage/Effects/Colour/TableEffects.h"
#include "Common/PImage/Effects/Detail/CSurroundEffect.h"
#include "Common/PImage/Filters/Colour/CGradientMap.h"
#include "Common/PImage/Filters/Looks/EffectFilters.h"
#include "Common/Utils/QtValues.h"

#include <bit>

namespace orv {

namespace {

QRect FromBottom(const DevelopSurface& surface)
{
    return {QPoint(surface.area.left(), surface.whole.height() - 1 - surface.area.bottom()), surface.area.size()};
}

// The whole picture for an effect: the surface's pixels where it has them, and elsewhere those of the small copy.
class CSurfaceSource : public CPixelEffect {
public:
    CSurfaceSource(const DevelopSurface& surface, CDIBPtr whole)
        : m_pixels(surface.pixels)
        , m_small(std::move(whole))
        , m_size(surface.whole)
        , m_area(FromBottom(surface))
    {
    }

    void RenderTile(const EffectTile& output, std::span<const EffectTile> /*inputs*/) const override
    {
        const float across = float(m_small->GetWidth()) / float(m_size.width());
        const int right = m_size.width() - 1, smallRight = m_small->GetWidth() - 1;
        for (int y = output.area.top(); y <= output.area.bottom(); ++y) {
            const int row = std::clamp(y, 0, m_size.height() - 1);
            const auto* own = reinterpret_cast<const uint16_t*>(m_pixels->GetScanLine(row - m_area.top()));
            const auto* small
                = reinterpret_cast<const uint16_t*>(m_small->GetScanLine(row * m_small->GetHeight() / m_size.height()));
            const std::array rows{output.Row(0, y), output.Row(1, y), output.Row(2, y)};
            for (int i = 0; i < output.area.width(); ++i) {
                const int x = std::clamp(output.area.left() + i, 0, right);
                const uint16_t* pixel = own && x >= m_area.left() && x <= m_area.right()
                    ? own + 4 * (x - m_area.left())
                    : small + 4 * std::min(int(float(x) * across), smallRight);
                for (size_t c = 0; c < 3; ++c)
                    rows[c][i] = float(pixel[c]) * (1.0F / 65535);
            }
            std::fill_n(output.Row(3, y), output.area.width(), 1.0F);
        }
    }

private:
    CDIBPtr m_pixels, m_small;
    QSize m_size;
    QRect m_area;
};

CDIBPtr RenderArea(CPixelEffect& effect, const DevelopSurface& surface, const Progress& progress)
{
    const QRect area = FromBottom(surface);
    const CDIBPtr result = NewPicture(area.size());
    const auto store = [&](const EffectTile& tile) {
        for (int y = tile.area.top(); y <= tile.area.bottom(); ++y) {
            auto* to = reinterpret_cast<uint16_t*>(result->GetScanLine(y - area.top()))
                + 4 * (tile.area.left() - area.left());
            const std::array rows{tile.Row(0, y), tile.Row(1, y), tile.Row(2, y)};
            for (int x = 0, width = tile.area.width(); x < width; ++x, to += 4) {
                for (size_t c = 0; c < 3; ++c)
                    to[c] = uint16_t(int(Unit(rows[c][x]) * 65535 + 0.5F));
                to[3] = 65535;
            }
        }
    };
    return Needed(RenderEffect(effect, {{}, surface.whole}, area, store, progress) ? result : CDIBPtr());
}

bool TunesSkin(const CDevelopParams& params)
{
    return params.SkinTune.Active && (params.SkinTune.Smoothing || params.SkinTune.Glow);
}

int DehazeOf(const CDevelopParams& params)
{
    return params.Exposure.Active ? params.Exposure.Dehaze : 0;
}

ColorQuad QuadOf(ColorRef colour)
{
    return std::bit_cast<ColorQuad>(ToQColor(colour).rgb() & 0xFFFFFF);
}

CDIBPtr LaidOver(const CDIBPtr& picture, const CDIBPtr& effect, int opacity, int storedMode)
{
    const auto stored = BlendMode(storedMode);
    const BlendMode mode = stored == BlendMode::Dodge ? BlendMode::Add
        : stored == BlendMode::Burn                   ? BlendMode::LinearBurn
                                                      : stored;
    if (opacity == 100 && mode == BlendMode::Normal)
        return Needed(effect);
    return Needed(CompositeImages(picture, {}, Needed(effect), {}, {.blendMode = mode, .opacity = opacity}));
}

} // namespace

bool CFinishingStage::LooksAround(const CDevelopParams& params)
{
    return TunesSkin(params) || DehazeOf(params) != 0;
}

CDIBPtr CFinishingStage::LookAround(const DevelopJob& job, const DevelopSurface& surface, const CDIBPtr& whole)
{
    const CDevelopSkinTuneParams& skin = job.params.SkinTune;
    return m_clear.Get(job, surface.pixels, skin, DehazeOf(job.params), [&] {
        std::shared_ptr<CPixelEffect> last = std::make_shared<CDIBSource>(surface.pixels);
        if (whole)
            last = std::make_shared<CSurfaceSource>(surface, whole);
        const auto append = [&](const std::shared_ptr<CPixelEffect>& effect, const Cache& cache) {
            static_cast<CSurroundEffect&>(*effect).SetCache(cache);
            effect->SetInput(0, std::exchange(last, effect));
        };
        const auto newCache = [] { return std::make_shared<CEffectCache>(); };
        if (TunesSkin(job.params)) {
            CSkinTuneParams tune;
            tune.m_smoothing = float(skin.Smoothing) / 100;
            tune.m_glow = float(skin.Glow) / 100;
            tune.m_radius = float(skin.Radius) / 100;
            append(MakeEffect(tune), m_skinCache.Get(job, surface.pixels, surface.whole, newCache));
        }
        if (DehazeOf(job.params) != 0) {
            CDehazeParams dehaze;
            dehaze.m_amount = float(DehazeOf(job.params)) / 100;
            append(MakeEffect(dehaze), m_hazeCache.Get(job, surface.pixels, surface.whole, skin, newCache));
        }
        return RenderArea(*last, surface, job.Part(0.93, 0.97));
    });
}

CDIBPtr CFinishingStage::Apply(const DevelopJob& job, const DevelopSurface& surface, const CDIBPtr& whole)
{
    const CDevelopParams& params = job.params;
    const CDevelopCrossProcessParams style = params.Style.Active ? params.Style : CDevelopCrossProcessParams();
    CDIBPtr picture = LooksAround(params) ? LookAround(job, surface, whole) : surface.pixels;
    const auto layOver
        = [&](CImageFilter&& filter, const CFilterParams& wanted, const CDevelopCrossProcessParams::Overlay& how) {
              if (how.Enable)
                  picture = LaidOver(picture, filter.Apply(picture, wanted), how.Opacity, how.BlendMode);
          };

    auto photo = job.Step<CPhotoEffectParams>(0.97, 0.98);
    photo.m_filter = style.PhotoEffect;
    layOver(CPhotoEffect(), photo, style.PhotoEffectOverlay);

    if (const CDevelopLUTParams& lut = params.LUT; lut.HasTable()) {
        const std::shared_ptr<CPixelEffect> table = m_table.Get(job, lut.Table, [&] {
            const auto effect = std::make_shared<CD2DEffect3DLUT>();
            effect->SetTable(CColourCube::FromData(lut.Table->size, lut.Table->values));
            return effect;
        });
        table->SetInput(0, std::make_shared<CDIBSource>(picture));
        picture
            = LaidOver(picture, RenderEffectToDIB(*table, *picture, job.Part(0.98, 0.98)), lut.Opacity, lut.BlendMode);
    }

    auto colour = job.Step<CAddSolidColorParams>(0.98, 0.99);
    colour.m_color = QuadOf(style.AddColorColor);
    layOver(CAddColor(), colour, style.AddColor);

    auto map = job.Step<CGradientMapParams>(0.99, 0.99);
    map.m_dark = QuadOf(style.GradientMapColorDark);
    map.m_bright = QuadOf(style.GradientMapColorLight);
    layOver(CGradientMap(), map, style.GradientMap);
    return picture;
}

CDIBPtr CFinishingStage::AddGrain(const DevelopJob& job, const DevelopSurface& surface)
{
    const CDevelopCrossProcessParams& style = job.params.Style;
    if (!style.Active || style.GrainAmount == 0)
        return surface.pixels;
    auto grain = job.Step<CGrainParams>(0.99, 1);
    grain.m_amount = style.GrainAmount;
    grain.m_sharpness = style.GrainSharpness;
    grain.m_size = style.GrainSize;
    grain.m_wholeSize = surface.whole;
    grain.m_origin = surface.area.topLeft();
    return Needed(m_grain.Apply(surface.pixels, grain));
}

} // namespace orv
