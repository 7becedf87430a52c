#include "Common/PImage/Develop/CDevelopProcessor.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Curves.h"
#include "Common/PImage/Develop/Private/CDetailStage.h"
#include "Common/PImage/Develop/Private/CFinishingStage.h"
#include "Common/PImage/Develop/Private/CSceneStage.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Edges/CEdgeDetect.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Filters/Noise/CDenoiseDN.h"
#include "Common/PImage/Filters/Repair/CDevelopRedEye.h"
#include "Common/Threads/Parallel.h"
#include "Common/Utils/QtValues.h"

#include <atomic>

namespace orv {

namespace {

using DetailView = DevelopRenderSettings::DetailView;

bool TakesRawFringes(const DevelopJob& job)
{
    return job.settings.raw && job.params.ChromaticAberration.Active
        && job.params.ChromaticAberration.DefringeStrength > 0;
}

// With all that its pixels depend on. There are few widths, so that a slider seldom changes the area.
QRect WithMargin(const DevelopJob& job, const QRect& wanted)
{
    const bool looksAround = job.params.NeedsDetailPass() || job.settings.detail == DetailView::SharpenMask
        || TakesRawFringes(job) || CFinishingStage::LooksAround(job.params);
    const int margin = CDetailStage::Denoises(job) ? CDenoiseDN::s_margin : looksAround ? 64 : 0;
    if (margin == 0)
        return wanted;
    const auto before
        = [&](int place) { return std::max(place - margin, 0) / (2 * CDenoiseDN::s_step) * (2 * CDenoiseDN::s_step); };
    return {QPoint(before(wanted.left()), before(wanted.top())), wanted.bottomRight() + QPoint(margin, margin)};
}

CDIBPtr RunPass(const DevelopJob& job, PassContext context, DevelopSurface surface)
{
    if (!TakesRawFringes(job))
        return Needed(MakePass(context).Run(surface, job.Part(0.35, 0.55)));
    surface.pixels
        = Needed(MakePass(context, PassStage::Source, PassStage::CameraCurve).Run(surface, job.Part(0.35, 0.45)));
    CGaussianBlurParams blur;
    blur.m_radius = std::max(float(job.params.ChromaticAberration.DefringeRadius) * job.scale + 0.5F, 1.0F);
    CEdgeDetectParams narrow;
    narrow.m_spacing = 1;
    const CDIBPtr edges = Needed(CEdgeDetect().Apply(surface.pixels, narrow));
    context.fringes = Needed(CGaussianBlur().Apply(IP_ConvertPixelFormat(edges, FormatGray8), blur));
    return Needed(MakePass(context, PassStage::CameraCurve).Run(surface, job.Part(0.45, 0.55)));
}

CDIBPtr WithoutRedEyes(
    const CDevelopRedEyeParams& wanted, const CDevelopGeometryMapper& mapper, const DevelopSurface& surface)
{
    CRedEyeParams eyes;
    for (const CDevelopRedEyeParams::Eye& eye : wanted.Eyes) {
        const QRectF box = mapper.EyeRect(eye).translated(-surface.area.topLeft());
        eyes.m_centerPoints.emplace_back(
            box.center().x() / surface.area.width(), box.center().y() / surface.area.height());
        eyes.m_sizes.push_back(box.width() / 2 / surface.pixels->GetDiagonal());
        eyes.m_darkeningAmounts.push_back(eye.Darkening);
    }
    return Needed(CDevelopRedEye().Apply(surface.pixels, eyes));
}

bool LeavesPicture(const CDevelopGeometryMapper& mapper, const QRect& area)
{
    const QRectF picture({}, mapper.GetSourceSize());
    for (int step = 0; mapper.UncoversBorders() && step <= 16; ++step) {
        const double x = area.left() + 0.5 + (area.width() - 1) * step / 16.0,
                     y = area.top() + 0.5 + (area.height() - 1) * step / 16.0;
        for (const QPointF place :
            {QPointF(x, area.top() + 0.5), {x, area.bottom() + 0.5}, {area.left() + 0.5, y}, {area.right() + 0.5, y}})
            if (!picture.contains(mapper.MapToSource(place)))
                return true;
    }
    return false;
}

void FillOutside(PixelRun& run, const CDevelopGeometryMapper& mapper, ColorQuad fill)
{
    constexpr int straight = 32; // pixels
    const QSizeF size = mapper.GetSourceSize();
    const auto inside = [&](QPointF at) {
        return Unit(float(std::min({at.x(), at.y(), size.width() - at.x(), size.height() - at.y()})) + 0.5F);
    };
    const std::array<float, 3> colour{fill.red / 255.0F, fill.green / 255.0F, fill.blue / 255.0F};
    QPointF to = mapper.MapToSource(run.at + QPointF(0.5, 0.5));
    for (int first = 0; first < run.count; first += straight) {
        const QPointF from = std::exchange(to, mapper.MapToSource(run.at + QPointF(first + straight + 0.5, 0.5)));
        if (inside(from) == 1 && inside(to) == 1)
            continue;
        for (int i = first; i < first + straight; ++i) {
            const float part = inside(from + (to - from) * (i - first) / straight);
            for (size_t c = 0; c < 3; ++c)
                run.planes[c][size_t(i)] = colour[c] + (run.planes[c][size_t(i)] - colour[c]) * part;
        }
    }
}

// What is no part of the photograph, and so must not be developed.
CDIBPtr WithMarks(const DevelopJob& job, const CDevelopGeometryMapper& mapper, const DevelopSurface& surface)
{
    CRowSteps steps;
    if (job.settings.showClipping) {
        steps.Add([](PixelRun& run) {
            ForEachPixel(run, [](size_t, auto&... channels) {
                if (((channels * 255 >= 0.5F && channels * 255 < 254.5F) && ...))
                    return;
                std::array levels{int(channels * 255 + 0.5F)...};
                IP_MarkClipping(levels[0], levels[1], levels[2], 255, 0, 255);
                size_t c = 0;
                ((channels = float(levels[c++]) / 255), ...);
            });
        });
    }
    for (const LocalEntry& local : CollectWeighted(job.params)) {
        if (!job.settings.maskOverlay || !local.entry->Selected)
            continue;
        const QColor colour = ToQColor(job.params.TuningBrushes.OverlayColour);
        steps.Add([slot = local.slot, to = std::array{colour.redF(), colour.greenF(), colour.blueF()}](PixelRun& run) {
            const uint8_t* weights = run.Weights(slot);
            for (size_t c = 0; c < 3; ++c)
                for (size_t i = 0, count = size_t(run.count); i < count; ++i)
                    run.planes[c][i] += (to[c] - run.planes[c][i]) * float(weights[i]) * (150.0F / 255 / 255);
        });
    }
    if (!job.isSeeThrough && LeavesPicture(mapper, surface.area))
        steps.Add([&](PixelRun& run) { FillOutside(run, mapper, job.settings.fillColor); });
    return steps.IsEmpty() ? surface.pixels : Needed(steps.Run(surface));
}

// The alpha has moved with the colours, and no later step changes it. Around the picture nothing is seen, either.
CDIBPtr WithAlphaOf(const CDIBPtr& moved, const CDevelopGeometryMapper& mapper, const DevelopSurface& developed)
{
    const CDIBPtr result = Needed(CDIBFactory::GetInstance()->Clone(developed.pixels)); // a stage may keep the other
    const bool leavesPicture = LeavesPicture(mapper, developed.area);
    ForEachRun(developed, [&](PixelRun& run) {
        const auto* from = reinterpret_cast<const uint16_t*>(run.RowOf(*moved)) + 3;
        auto* to = reinterpret_cast<uint16_t*>(const_cast<uint8_t*>(run.RowOf(*result))) + 3;
        PixelRun::Values& alpha = run.planes[0];
        for (size_t i = 0; i < size_t(run.count); ++i)
            alpha[i] = float(from[4 * i]);
        if (leavesPicture)
            FillOutside(run, mapper, {});
        for (size_t i = 0; i < size_t(run.count); ++i)
            to[4 * i] = uint16_t(alpha[i] + 0.5F);
    });
    return result;
}

CDIBPtr Cut(const CDIBPtr& picture, const QRect& area)
{
    CCropParams crop;
    crop.m_cropRect = area;
    return area == picture->GetRect() ? picture : Needed(CCrop().Apply(picture, crop));
}

bool IsTinted(const CDIB& picture)
{
    constexpr int Rounding = 2 * 257; // of 65535
    std::atomic<bool> isTinted = false;
    (void)ParallelRows(picture.GetHeight(), 32, [&](int y, int end) {
        for (; y < end && !isTinted; ++y) {
            const auto* pixel = reinterpret_cast<const uint16_t*>(picture.GetScanLine(y));
            for (int x = 0; x < picture.GetWidth(); ++x, pixel += 4)
                if (const auto [least, most] = std::minmax({pixel[0], pixel[1], pixel[2]}); most - least > Rounding)
                    isTinted = true;
        }
    });
    return isTinted;
}

// A grey picture stays one unless it has got colours.
PixelFormat FormatLike(const CDIB& source, const CDIB& developed)
{
    const PixelFormat own = source.GetPixelFormat();
    if (own == FormatGray8 || own == FormatGray16)
        return !IsTinted(developed) ? own : own == FormatGray16 ? FormatRGBA64 : FormatBGR24;
    return source.GetBitCount() >= 24 ? own : FormatBGR24;
}

} // namespace

DevelopJob::DevelopJob(QSize source, const CDevelopParams& params, const DevelopRenderSettings& settings)
    : params(params)
    , settings(settings)
    , keeps(settings.keepsStages)
    , size((source * std::clamp(settings.scale, 0.0, 1.0)).expandedTo({1, 1}))
    , scale(params.m_pixelScale * float(size.width()) / float(source.width()))
    , geometry(params, settings.raw ? settings.raw->orientation : SensorOrientation(),
          settings.uncropped ? DevelopGeometry::Cropping::Uncropped : DevelopGeometry::Cropping::Cropped)
{
}

struct CDevelopProcessor::Stages {
    CDIBPtr kept; // whose stages these are
    CMemo<bool, CDIBPtr> seeThrough;
    CSourceStage source;
    CSurfaceStage surface;
    CSceneStage scene;
    CMemo<CDIBPtr, DevelopSurface, DevelopGroups, std::shared_ptr<const RAWRenderSettings>, float> tuned;
    CMemo<CDIBPtr, CDIBPtr, CDevelopRedEyeParams> eyes;
    CDetailStage detail;
    CFinishingStage finishing, sampleFinishing;

    [[nodiscard]] CDIBPtr Render(const DevelopJob& job, const CDIBPtr& picture, DevelopStatistics& statistics);
    [[nodiscard]] DevelopStatistics Measure(const DevelopJob& job, const DevelopScene& learnt);
};

CDIBPtr CDevelopProcessor::Stages::Render(const DevelopJob& job, const CDIBPtr& picture, DevelopStatistics& statistics)
{
    const CDevelopParams& params = job.params;
    const DevelopRenderSettings& settings = job.settings;
    const CDevelopGeometryMapper mapper(job.geometry, job.size);
    const QRect whole({}, mapper.GetOutputSize()), wanted = settings.rect.isEmpty() ? whole : settings.rect & whole;
    if (wanted.isEmpty())
        return {};

    CDIBPtr prepared = source.Prepare(job, picture);
    const TargetingMasks targeting = source.GetTargetingMasks(job, prepared);
    DevelopSurface work = surface.Get(job, mapper, prepared, targeting,
        {whole.size(), WithMargin(job, wanted) & whole,
            settings.draft ? Interpolation::Bilinear : Interpolation::Bicubic});
    const CDIBPtr moved = job.isSeeThrough ? work.pixels : CDIBPtr();
    const DevelopScene learnt = scene.Learn(job, mapper, std::exchange(prepared, {}), targeting);

    work.pixels = tuned.Get(
        job, work, learnt.tuning, settings.raw, job.scale, [&] { return RunPass(job, learnt.context, work); });
    if (params.RedEye.Active && !params.RedEye.Eyes.empty())
        work.pixels
            = eyes.Get(job, work.pixels, params.RedEye, [&] { return WithoutRedEyes(params.RedEye, mapper, work); });
    work.pixels = detail.Apply(job, {std::exchange(work.pixels, {}), work.whole, work.area, work.weights});
    if (!params.m_noFinishingEffects && settings.detail <= DetailView::Skipped) {
        const bool needsWhole = work.area != whole && CFinishingStage::LooksAround(params);
        work.pixels = finishing.Apply(job, work, needsWhole ? scene.GetDevelopedSample(job, learnt) : CDIBPtr());
        work.pixels = finishing.AddGrain(job, work);
    }
    work.pixels = WithMarks(job, mapper, work);
    if (moved)
        work.pixels = WithAlphaOf(moved, mapper, work);
    if (settings.statistics || settings.analyseLighting)
        statistics = Measure(job, learnt);
    return Cut(work.pixels, wanted.translated(-work.area.topLeft()));
}

DevelopStatistics CDevelopProcessor::Stages::Measure(const DevelopJob& job, const DevelopScene& learnt)
{
    const PassStage early
        = job.settings.raw && job.settings.earlyHistogram ? PassStage::WorkingSpace : PassStage::Colours;
    DevelopSurface sample = learnt.sample;
    DevelopStatistics measured{
        .beforeCurves = ImageHistogram(Needed(MakePass(learnt.context, PassStage::Source, early).Run(sample))),
        .result = {},
        .levels = learnt.levels,
        .lighting = learnt.lighting};
    sample.pixels = scene.GetDevelopedSample(job, learnt);
    measured.result
        = ImageHistogram(job.params.m_noFinishingEffects ? sample.pixels : sampleFinishing.Apply(job, sample));
    for (const auto channel : {ImageHistogram::Red, ImageHistogram::Green, ImageHistogram::Blue}) {
        const auto total = double(std::max<uint64_t>(measured.result.GetTotal(), 1));
        measured.clippedShadows = std::max(measured.clippedShadows, measured.result.Get(channel).front() / total);
        measured.clippedHighlights = std::max(measured.clippedHighlights, measured.result.Get(channel).back() / total);
    }
    return measured;
}

CDevelopProcessor::CDevelopProcessor()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64, FormatGray8, FormatGray16})
{
    ResetCaches();
}

CDevelopProcessor::~CDevelopProcessor() = default;

void CDevelopProcessor::ResetCaches()
{
    m_pStages = std::make_unique<Stages>();
}

QSize CDevelopProcessor::GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const
{
    const DevelopJob job(source->GetSize(), static_cast<const CDevelopParams&>(params), m_renderSettings);
    return GetDevelopedSize(job.size, job.geometry);
}

CDIBPtr CDevelopProcessor::Render(const CDIBPtr& source, const CDevelopParams& params)
{
    if (!source
        || (m_renderSettings.raw && !(source->GetBitCount() == 64 && source->GetFlags() & DevelopFlagDemosaiced)))
        return {};
    if (m_pStages->kept != source)
        ResetCaches(); // or the stages that are switched off would hold on to the last picture
    if (m_renderSettings.keepsStages)
        m_pStages->kept = source;
    try {
        DevelopJob job(source->GetSize(), params, m_renderSettings);
        job.isSeeThrough = m_pStages->seeThrough.Get(
            job, source, [&] { return !m_renderSettings.raw && source->HasAlpha() && !IP_IsOpaque(source); });
        const CDIBPtr result = m_pStages->Render(job, source, m_statistics);
        const PixelFormat format
            = m_renderSettings.format == FormatNone ? FormatLike(*source, *result) : m_renderSettings.format;
        return job.isSeeThrough ? IP_ConvertOverWhite(result, format) : IP_ConvertPixelFormat(result, format);
    } catch (const DevelopStopped&) {
        return {};
    } catch (const std::bad_alloc&) {
        ResetCaches();
        return {};
    }
}

CDIBPtr CDevelopProcessor::Run(const CDIBPtr& source, const CFilterParams& params)
{
    return Render(source, static_cast<const CDevelopParams&>(params));
}

} // namespace orv
