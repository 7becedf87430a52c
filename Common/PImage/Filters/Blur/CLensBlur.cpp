#include "Common/PImage/Filters/Blur/CLensBlur.h"

#include "Common/PImage/Filters/Blur/CVariableBlur.h"
#include "Common/PImage/Private/FilterTools.h"
#include "Common/PImage/Private/MaskPainter.h"
#include "Common/PImage/Private/Premultiplied.h"
#include "Common/PImage/Scaling.h"

#include <QPainterPath>

namespace orv {

namespace {

constexpr int SharpDepth = 14;    // below it a pixel is in focus
constexpr int SmallApertures = 8; // from one of these to the next the eye sees a step, in fabrics and fences

// Within the circle of radius 1, a corner at the top. With an inner radius it is a star.
QPainterPath Corners(int count, double inner = 0)
{
    QPolygonF corners;
    for (int i = 0; i<2 * count; i += inner> 0 ? 1 : 2)
        corners << QPointF(std::sin(std::numbers::pi * i / count), std::cos(std::numbers::pi * i / count))
                * (i % 2 ? inner : 1);
    QPainterPath path;
    path.addPolygon(corners);
    return path;
}

QPainterPath ApertureOutline(int type)
{
    QPainterPath path;
    if (type <= 8)
        return Corners(type + 3);
    if (type <= 12) {
        path.addEllipse(QPointF(), 1, 1);
        const double hole = std::array{0.0, 0.35, 0.6, 0.8}[size_t(type - 9)];
        path.addEllipse(QPointF(), hole, hole);
        return path;
    }
    if (type < 20) {
        constexpr std::pair<int, double> stars[]
            = {{4, 0.35}, {5, 0.4}, {5, 0.6}, {6, 0.55}, {7, 0.5}, {8, 0.4}, {12, 0.6}};
        return Corners(stars[type - 13].first, stars[type - 13].second);
    }
    path.moveTo(0, -1);
    path.cubicTo(-1.9, 0.4, -0.6, 1.5, 0, 0.5);
    path.cubicTo(0.6, 1.5, 1.9, 0.4, 0, -1);
    return path;
}

struct Span {
    int up, first, end; // from the pixel
};
using Aperture = std::vector<Span>;

// Turned round, so that a light spreads into the shape itself.
Aperture MakeAperture(int type, int size)
{
    const CDIBPtr shape = CLensBlur::LoadApertureShape(type, size);
    if (!shape)
        throw std::bad_alloc();
    Aperture spans;
    for (int y = 0; y < size; ++y) {
        const uint8_t *row = shape->GetScanLine(y), *end = row + size;
        for (const uint8_t* first = std::find(row, end, 255); first != end;) {
            const uint8_t* last = std::find(first, end, 0);
            spans.push_back({size / 2 - y, size / 2 + 1 - int(last - row), size / 2 + 1 - int(first - row)});
            first = std::find(last, end, 255);
        }
    }
    return size <= 3 || spans.empty() ? Aperture{{-1, -1, 2}, {0, -1, 2}, {1, -1, 2}} : spans;
}

int ApertureSize(const CDIB& picture, const CLensBlurParams& wanted)
{
    return int(picture.GetDiagonal() * 0.1 * wanted.m_size) | 1;
}

// A wide blur has no detail to lose: it is made on a smaller copy.
QSize WorkingSize(const CDIB& source, const CLensBlurParams& wanted)
{
    const double limit = std::array{400, 600, wanted.m_pMask ? 2100 : 1100}[size_t(wanted.m_quality)];
    const double diagonal
        = std::max(limit, std::array{20, 50, 128}[size_t(wanted.m_quality)] * 10 / std::max(wanted.m_size, 1e-3));
    return (source.GetSize() * std::min(diagonal / source.GetDiagonal(), 1.0)).expandedTo({1, 1});
}

// A span of an aperture is the difference of two running sums along its row. Colours count as far as they
// are opaque, so that nothing hidden bleeds in; the fourth of each sum has how much that was.
CDIBPtr BlurPass(const CDIB& picture, const CDIBPtr& depth, const CLensBlurParams& wanted)
{
    using Sum = int32_t __attribute__((ext_vector_type(4)));
    using Running = uint32_t __attribute__((ext_vector_type(4))); // may wrap round: only differences count
    using Mean = float __attribute__((ext_vector_type(4)));
    const int size = std::max(ApertureSize(picture, wanted), 3), reach = size / 2, most = MostOf(picture);
    std::vector<Aperture> apertures;
    for (int side = depth ? 3 : size; side <= size; side += 2)
        apertures.push_back(MakeAperture(wanted.m_type, side));

    const int width = picture.GetWidth(), height = picture.GetHeight(), stride = width + size;
    const int bright = int((100 - wanted.m_bokehFrequency / 2) * 7.65) * (most / 255);
    const auto sums = std::make_unique_for_overwrite<Running[]>(size_t(stride) * size_t(height));
    ForEachRow(picture, [&](int y) {
        Running* sum = std::fill_n(sums.get() + ptrdiff_t(y) * stride, reach + 1, Running(0));
        for (int x = 0; x < width; ++x, ++sum) {
            const Rgb colour = ColourAt(picture, x, y);
            const int alpha = AlphaAt(picture, x, y);
            float weight = float(alpha) / float(most);
            if (colour.red + colour.green + colour.blue > bright)
                weight *= std::max(
                    float(wanted.m_bokehBrightness) / 10 * (depth ? float(depth->GetScanLine(y)[x]) / 255 : 1), 1.0F);
            const auto weighed = [weight](int value) { return uint32_t(float(value) * weight); };
            *sum = sum[-1] + Running{weighed(colour.red), weighed(colour.green), weighed(colour.blue), uint32_t(alpha)};
        }
        std::fill_n(sum, reach, sum[-1]);
    });
    return MapPixels(picture, StepOf<ProgressOnly>(wanted, 0.05, 0.8), [&](int y) {
        const uint8_t* depths = depth ? depth->GetScanLine(y) : nullptr;
        const auto apertureAt = [&](int x) {
            return !depths ? 0 : depths[x] < SharpDepth ? -1 : int(depths[x] * apertures.size() / 256);
        };
        std::vector<Mean> means(size_t(width), Mean(0)), wider = means;
        const auto gather = [&](const Aperture& aperture, std::vector<Mean>& into, int first, int end) {
            for (const Span& span : aperture) {
                if (y + span.up < 0 || y + span.up >= height)
                    continue;
                const Running* row = sums.get() + ptrdiff_t(y + span.up) * stride + reach;
                Mean* __restrict to = into.data();
                for (int x = first, low = span.first, high = span.end; x < end; ++x)
                    to[x] += __builtin_convertvector(Sum(row[x + high] - row[x + low]), Mean);
            }
        };
        for (int first = 0, end = 0; first < width; first = end) { // neighbours with one aperture go together
            const int index = apertureAt(first);
            for (end = first + 1; end < std::min(width, first + 512) && apertureAt(end) == index;)
                ++end;
            if (index < 0)
                continue;
            gather(apertures[size_t(index)], means, first, end);
            if (!depths || index >= SmallApertures || index + 1 >= int(apertures.size()))
                continue;
            gather(apertures[size_t(index) + 1], wider, first, end);
            for (int x = first; x < end; ++x) {
                const float share = float(depths[x]) * float(apertures.size()) / 256 - float(index);
                const Mean mean = means[size_t(x)] / std::max(float(means[size_t(x)].w), 1.0F);
                means[size_t(x)] = mean + (wider[size_t(x)] / std::max(float(wider[size_t(x)].w), 1.0F) - mean) * share;
            }
        }
        return [most, means = std::move(means)](int x, Rgb own) {
            const Mean sum = means[size_t(x)];
            if (sum.w == 0)
                return own;
            const Mean mean = sum * (float(most) / float(sum.w));
            return Rgb{Saturate(mean.x, most), Saturate(mean.y, most), Saturate(mean.z, most)};
        };
    });
}

template<typename Level>
CDIBPtr MapDepth(const CDIB& depth, const Level& level)
{
    return MakeRows(depth, ProgressOnly(), [&](int y, uint8_t* to) {
        std::transform(depth.GetScanLine(y), depth.GetScanLine(y) + depth.GetWidth(), to, level);
    });
}

// What is nearly in focus comes from the source at its full size.
CDIBPtr Refocused(const CDIBPtr& source, const CDIBPtr& blurred, const CLensBlurParams& wanted)
{
    auto slight = StepOf<CVariableBlurParams>(wanted, 0.85, 0.92);
    slight.m_radius = float(ApertureSize(*source, wanted));
    slight.m_pBlurMap = MapDepth(*wanted.m_pMask, [](uint8_t depth) { return std::min<uint8_t>(depth, 26); });
    const CDIBPtr sharp = CVariableBlur().Apply(source, slight);
    const CDIBPtr focus
        = Blurred(MapDepth(*wanted.m_pMask, [](uint8_t depth) -> uint8_t { return depth > 20 ? 0 : 255; }),
            26 * wanted.m_pixelScale, PartOf(wanted, 0.92, 0.96));
    if (!sharp || !focus)
        return {};
    return MapPixels(*sharp, StepOf<ProgressOnly>(wanted, 0.96, 1), [&](int y) {
        return [&, y, weights = focus->GetScanLine(y)](
                   int x, Rgb colour) { return Mix(ColourAt(*blurred, x, y), colour, float(weights[x]) / 255); };
    });
}

} // namespace

CDIBPtr CLensBlur::LoadApertureShape(int type, int size)
{
    const CDIBPtr shape = type >= 0 && type < ApertureCount && size > 0 ? FilledGray({size, size}, 0) : CDIBPtr();
    if (shape) {
        CMaskPainter painter(*shape);
        painter->setRenderHint(QPainter::Antialiasing, false);
        painter->scale(size / 2.0, size / 2.0);
        painter->drawPath(ApertureOutline(type).translated(1, 1));
    }
    return shape;
}

CLensBlur::CLensBlur()
    : CImageFilter({FormatBGR24, FormatRGBA64})
{
}

CDIBPtr CLensBlur::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CLensBlurParams>(params);
    if (source->GetBitCount() < 24 || (wanted.m_pMask && wanted.m_pMask->GetBitCount() != 8))
        return {};
    const QSize size = WorkingSize(*source, wanted);
    const auto resized = [&](const CDIBPtr& picture, QSize to, double done) {
        return !picture || picture->GetSize() == to
            ? picture
            : IP_Resize(picture, to, ResizeKind::Filtered, PartOf(params, done, done + 0.05), IPR_BICUBIC);
    };
    const CDIBPtr small = resized(source, size, 0), depth = resized(wanted.m_pMask, size, 0);
    if (!small || (wanted.m_pMask && !depth))
        return {};
    const CDIBPtr pass = BlurPass(*small, depth, wanted);
    IP_SetConstantAlpha(pass, 1); // around a cut-out lies what has spread from it
    const CDIBPtr blurred = resized(pass, source->GetSize(), 0.8);
    IP_CopyAlpha(source, blurred);
    if (!blurred || !depth)
        return blurred;
    CLensBlurParams fitted = wanted;
    fitted.m_pMask = resized(wanted.m_pMask, source->GetSize(), 0.8);
    return fitted.m_pMask ? Refocused(source, blurred, fitted) : CDIBPtr();
}

} // namespace orv
