#include "Common/PImage/Private/FilterTools.h"

#include "Common/PImage/Alpha.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Scaling.h"

namespace orv {

namespace {

CDIBPtr Blur(const CDIBPtr& source, double radius, bool isWhole, const Progress& progress)
{
    CGaussianBlurParams blur;
    blur.m_radius = float(std::clamp(radius, 0.0, 3000.0));
    blur.m_integerRadius = isWhole;
    blur.m_progress = progress;
    return CGaussianBlur().Apply(source, blur);
}

} // namespace

CDIBPtr NewGray(QSize size, bool isDeep)
{
    CDIBFactory* factory = CDIBFactory::GetInstance();
    return isDeep ? factory->GetDIB(size.width(), size.height(), 16, 0, nullptr, nullptr, true)
                  : factory->GetGrayDIB(size.width(), size.height());
}

CDIBPtr NewLike(const CDIBPtr& source, QSize size)
{
    return source ? CDIBFactory::GetInstance()->GetSimilarDIB(*source, size.width(), size.height()) : CDIBPtr();
}

CDIBPtr FilledLike(const CDIBPtr& source, QSize size, ColorQuad colour)
{
    const CDIBPtr result = NewLike(source, size);
    return result && IP_Fill(result, colour) ? result : CDIBPtr();
}

CDIBPtr FilledGray(QSize size, uint8_t value)
{
    const CDIBPtr result = NewGray(size);
    if (result)
        std::fill_n(result->GetBits(), result->GetImageBytes(), value);
    return result;
}

CDIBPtr GrayOf(const CDIBPtr& source)
{
    if (!source || source->GetBitCount() < 24)
        return source ? IP_ConvertPixelFormat(source, source->Is16BitPerChannel() ? FormatGray16 : FormatGray8)
                      : source;
    const CDIBPtr gray = NewGray(source->GetSize(), source->Is16BitPerChannel());
    if (!gray)
        return {};
    WithSamples(*source, [&]<typename Sample>(Sample) {
        ForEachRow(*source, [&, width = source->GetWidth(), step = source->GetChannelCount()](int y) {
            const Sample* from = RowOf<Sample>(*source, y);
            Sample* __restrict to = RowOf<Sample>(*gray, y);
            for (int x = 0, count = width, channels = step; x < count; ++x, from += channels)
                to[x] = Sample(LumaOf(LoadRgb(from)));
        });
    });
    return gray;
}

CDIBPtr Gray8Of(const CDIBPtr& source)
{
    const CDIBPtr gray = GrayOf(source);
    return gray ? IP_ConvertPixelFormat(gray, FormatGray8) : gray;
}

CDIBPtr Blurred(const CDIBPtr& source, double radius, const Progress& progress)
{
    return Blur(source, radius, false, progress);
}

CDIBPtr BlurredWhole(const CDIBPtr& source, double radius, const Progress& progress)
{
    return Blur(source, radius, true, progress);
}

CDIBPtr GradientMagnitude(const CDIBPtr& gray, const Progress& progress)
{
    const CDIBPtr soft = Blurred(gray, 1, PartOf(progress, 0, 0.5));
    if (!soft)
        return {};
    return WithSamples(*soft, [&]<typename Sample>(Sample) {
        return MakeRows(*soft, ProgressOnly(PartOf(progress, 0.5, 1)), [&](int y, uint8_t* row) {
            const int width = soft->GetWidth();
            auto* __restrict to = reinterpret_cast<Sample*>(row);
            std::fill_n(to, width, 0);
            if (y == 0 || y == soft->GetHeight() - 1)
                return;
            const Sample *a = RowOf<Sample>(*soft, y - 1), *b = RowOf<Sample>(*soft, y),
                         *c = RowOf<Sample>(*soft, y + 1);
            for (int x = 1; x < width - 1; ++x) {
                const auto across = float(2 * (b[x - 1] - b[x + 1]) + a[x - 1] + c[x - 1] - a[x + 1] - c[x + 1]);
                const auto up = float(2 * (a[x] - c[x]) + a[x - 1] + a[x + 1] - c[x - 1] - c[x + 1]);
                to[x] = Sample(Saturate(std::sqrt(across * across + up * up), Sample(~0)));
            }
        });
    });
}

double WholeDiagonal(const CDIB& source, QSize referenceSize, const CFilterParams& params)
{
    return referenceSize.isEmpty() ? source.GetDiagonal()
                                   : std::hypot(referenceSize.width(), referenceSize.height()) * params.m_pixelScale;
}

int LineWidth(const CDIB& source)
{
    return std::max(int(std::lround(source.GetDiagonal() / 2000)), 1);
}

CDIBPtr SoftenedFor(int spacing, const CDIBPtr& source, const Progress& progress)
{
    return spacing > 1 ? Blurred(source, spacing / 2.0, progress) : source;
}

CDIBPtr MakeDrawingGround(const CDIBPtr& source)
{
    const QSize size = source->GetSize() / LineWidth(*source);
    return IP_ConvertPixelFormat(IP_Resize(source, size.expandedTo({1, 1}), ResizeKind::Average), FormatBGRA32);
}

CDIBPtr LayOver(const CDIBPtr& ground, const CDIBPtr& drawing, const CFilterParams& run)
{
    // Its colours times alpha: bare places lend none.
    const CDIBPtr ink = ground && drawing
        ? IP_PremultiplyAlpha(SoftenedFor(drawing->IsSameSize(ground) ? 1 : 2, drawing))
        : CDIBPtr();
    if (!ink)
        return {};
    const CSampler sampler(*ink, {});
    const auto placeIn = [](int count, int own, int ownCount) {
        return std::clamp((own + 0.5) * count / ownCount - 0.5, 0.0, count - 1.0);
    };
    return MapPixels(*ground, run, [&, scale = MostOf(*ground) / 255](int y) {
        return [&, scale, up = placeIn(ink->GetHeight(), y, ground->GetHeight())](int x, Rgb colour) {
            std::array<uint8_t, 4> drawn;
            sampler.Sample(QPointF(placeIn(ink->GetWidth(), x, ground->GetWidth()), up), {}, drawn.data());
            const auto mix = [&](int below, int above) { return below * (255 - drawn[3]) / 255 + above * scale; };
            return Rgb{mix(colour.red, drawn[2]), mix(colour.green, drawn[1]), mix(colour.blue, drawn[0])};
        };
    });
}

CDIBPtr MapChannels(
    const CDIB& source, const CFilterParams& params, const std::array<std::vector<int>, 3>& tables, bool showClipping)
{
    const auto mapped = [red = tables[0].data(), green = tables[1].data(), blue = tables[2].data()](Rgb colour) {
        return Rgb{red[colour.red], green[colour.green], blue[colour.blue]};
    };
    if (!showClipping)
        return MapColours(source, params, mapped);
    return MapColours(source, params,
        [mapped, most = MostOf(source)](Rgb colour) { return MarkClipped(colour, mapped(colour), most); });
}

} // namespace orv
