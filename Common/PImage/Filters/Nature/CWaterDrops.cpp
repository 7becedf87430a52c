#include "Common/PImage/Filters/Nature/CWaterDrops.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Pixels/SmoothDIBBits.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

struct Drop {
    QPoint centre;
    int radius;

    [[nodiscard]] QRect Square() const { return {centre - QPoint(radius, radius), QSize(2 * radius, 2 * radius)}; }
};

std::vector<Drop> PlaceDrops(const CDIB& picture, const CWaterDropsParams& wanted)
{
    CDice dice(wanted.m_randomSeed);
    const double largest = wanted.m_radius / 3 * 0.001 * picture.GetDiagonal();
    std::vector<Drop> drops;
    for (int i = 0; i < wanted.m_dropDensity; ++i) {
        const Drop drop{{int(dice.Between(0, picture.GetWidth() - 1)), int(dice.Between(0, picture.GetHeight() - 1))},
            std::max({int(dice.Between(0, largest)), int(5 * wanted.m_pixelScale), 1})};
        if (std::ranges::none_of(drops, [&](const Drop& other) { return other.Square().intersects(drop.Square()); }))
            drops.push_back(drop);
    }
    return drops;
}

int Shade(float angle, double partOfRadius)
{
    static constexpr struct {
        int ring;       // in tenths of the radius
        float from, to; // radians
        int change;
    } patches[] = {{9, -2.5F, -2.25F, -40}, {9, -2.25F, 0, -80}, {9, 0, 0.25F, -40}, {8, -2.35F, -1.5F, -30},
        {8, -1.5F, -0.75F, -40}, {8, -0.75F, 0.1F, -30}, {7, -2, -0.1F, -20}, {7, 1.9F, 2.5F, 60}, {6, -2.25F, -2, 20},
        {6, -1.75F, -0.5F, -20}, {6, -0.25F, 0, 20}, {5, -2, -1.75F, 30}, {5, -0.5F, -0.25F, 30},
        {4, -1.75F, -0.5F, 40}, {3, -2.25F, 0, 30}, {2, -1.75F, -0.5F, 20}};
    for (const auto& patch : patches)
        if (patch.ring == int(partOfRadius * 10) && angle > patch.from && angle <= patch.to)
            return patch.change;
    return 0;
}

CDIBPtr MakeShading(int radius, bool isSoft)
{
    const CDIBPtr shading = NewGray({2 * radius, 2 * radius});
    if (!shading)
        throw std::bad_alloc();
    for (int y = 0; y < 2 * radius; ++y)
        for (int x = 0; x < 2 * radius; ++x)
            shading->GetScanLine(y)[x] = uint8_t(128
                + Shade(std::atan2(float(y - radius), float(x - radius)),
                    LengthOf(QPointF(x - radius, y - radius)) / radius));
    const CDIBPtr soft = isSoft && radius >= 5 ? SmoothDIBBits(*shading, std::min(radius / 5, 248)) : shading;
    return soft ? soft : throw std::bad_alloc();
}

void DrawDrop(const CSampler& sampler, CDIB& result, const Drop& drop, const CWaterDropsParams& wanted)
{
    const bool refracts = wanted.m_quality != Interpolation::Nearest;
    const CDIBPtr shading = MakeShading(drop.radius, refracts);
    const double bend = std::max(wanted.m_strength * 0.0003 / wanted.m_pixelScale, 1e-9),
                 growth = std::log1p(drop.radius * bend) / drop.radius;
    const QRect square = drop.Square(), part = square & result.GetRect();
    for (int y = part.top(); y <= part.bottom(); ++y)
        for (int x = part.left(); x <= part.right(); ++x) {
            const QPointF way = QPoint(x, y) - drop.centre;
            const double distance = LengthOf(way);
            if (distance >= drop.radius)
                continue;
            if (refracts && distance > 0)
                sampler.Sample(drop.centre + way * (std::expm1(distance * growth) / bend / distance), QPointF(x, y),
                    result.GetScanLine(y) + x * result.GetBytesPerPixel());
            const int shade = shading->GetScanLine(y - square.top())[x - square.left()] - 128;
            SetColourAt(result, x, y, Lighter(ColourAt(result, x, y), shade * (MostOf(result) / 255), MostOf(result)));
        }
}

} // namespace

CWaterDrops::CWaterDrops()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CWaterDrops::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CWaterDropsParams>(params);
    const CDIBPtr result = source->GetBitCount() >= 24 ? CDIBFactory::GetInstance()->Clone(source) : CDIBPtr();
    if (!result)
        return {};
    const std::vector<Drop> drops = PlaceDrops(*source, wanted);
    const CSampler sampler(*source, {.quality = wanted.m_quality, .keepsOriginal = true});
    return EachRow(
               int(drops.size()), params.ProgressFunction(),
               [&](int index) { DrawDrop(sampler, *result, drops[size_t(index)], wanted); }, 1)
        ? result
        : CDIBPtr();
}

} // namespace orv
