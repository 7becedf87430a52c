#include "Common/ZozuDez/Session/Filtering/CPreviewRenderer.h"

#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/LayerEngine/CSelection.h"
#include "Common/PImage/Blend/BlendImage.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Fill.h"

#include <QElapsedTimer>

namespace orv {

namespace {

constexpr double FirstPictureMs = 30;
constexpr int MostCoarseness = 10, ThumbnailSide = 300;

QSize Scaled(QSize size, double scale)
{
    return (QSizeF(size) * scale).toSize().expandedTo({1, 1});
}

QRectF Mapped(const QRect& rect, QSize from, QSize to)
{
    return QTransform::fromScale(double(to.width()) / from.width(), double(to.height()) / from.height())
        .mapRect(QRectF(rect));
}

// A person judges the edge of a selection by the picture below it.
CDIBPtr Veiled(const CDIBPtr& picture, const CDIBPtr& selection, const SelectionVeil& veil)
{
    const CDIBPtr colour = picture
        ? CDIBFactory::GetInstance()->GetSimilarDIB(*picture, picture->GetWidth(), picture->GetHeight())
        : CDIBPtr();
    if (!colour || !IP_Fill(colour, veil.colour))
        return {};
    const CDIBPtr veiled = CompositeImages(picture, {}, colour, {}, {.opacity = veil.opacity});
    if (!veiled)
        return {};
    return veil.isOverSelected ? CompositeImages(picture, {}, veiled, selection, {})
                               : CompositeImages(veiled, {}, picture, selection, {});
}

double Megapixels(const QRect& rect)
{
    return double(rect.width()) * rect.height() / 1e6;
}

} // namespace

bool PreviewRequest::IsOwnPicture() const
{
    return job.traits.changesAllLayers || job.traits.filtersSelection || job.newLayer;
}

PreviewArea PreviewRequest::GetArea(int coarseness) const
{
    const QSize full = IsOwnPicture() ? state.document.GetCanvasSize() : state.GetTargetPixels().GetSize();
    if (full.isEmpty())
        return {};
    const double scale = job.run.needsFullSize ? 1 : std::min(viewport.scale, 1.0) / coarseness;
    const QRect whole({}, Scaled(full, scale));
    if (IsOwnPicture() || job.run.reach == FilterReach::WholePicture)
        return {whole.size(), whole, whole};
    const QRect visible = Mapped(viewport.visible, full, whole.size()).toAlignedRect() & whole;
    const int margin = job.run.reach == FilterReach::Margin ? int(std::min(job.run.marginPixels * scale, 1e6)) + 1 : 0;
    return {whole.size(), visible, visible.adjusted(-margin, -margin, margin, margin) & whole};
}

bool CPreviewRenderer::Kept::IsOf(const PreviewRequest& request, const PreviewArea& area) const
{
    return source && stamp == request.state.GetTargetPixels().GetStamp() && renderSize == area.renderSize
        && region == area.region;
}

bool CPreviewRenderer::Kept::IsRendered(const PreviewRequest& request, const PreviewArea& area) const
{
    return rendered && IsOf(request, area)
        && values == std::pair(request.valuesVersion, request.job.limits.options.channel);
}

CDIBPtr CPreviewRenderer::RenderPart(
    const PreviewRequest& request, const PreviewArea& area, Kept& kept, const Progress& progress)
{
    const CDIBAndCachedVersions pixels = request.state.GetTargetPixels();
    if (area.region.isEmpty())
        return {};
    if (!kept.IsOf(request, area))
        kept = {pixels.GetStamp(), area.renderSize, area.region, pixels.GetRect(area.renderSize, area.region), {}, {}};
    const FilterRenderInfo info{
        true, request.job.GetSubject(request.state), pixels.GetSize(), area.renderSize, area.region, progress};
    if (!kept.IsRendered(request, area)) {
        kept.rendered = request.job.Render(kept.source, info);
        kept.values = {request.valuesVersion, request.job.limits.options.channel};
    }
    return request.job.Blend(kept.source, kept.rendered, info);
}

CDIBPtr CPreviewRenderer::RenderWhole(const PreviewRequest& request, QSize size, const Progress& progress)
{
    EditState state = request.state;
    const QSize full = state.document.GetCanvasSize();
    if (size != full && !request.job.traits.filtersSelection) {
        auto reduced = std::ranges::find_if(
            m_reduced, [&](const Reduced& one) { return one.copy.canvasSize == size && one.real == state.document; });
        if (reduced == m_reduced.end()) {
            DocumentState copy = state.document;
            for (CEMLayer& layer : copy.layers)
                layer = layer.CreateScaledCopy(
                    double(size.width()) / full.width(), double(size.height()) / full.height());
            copy.canvasSize = size;
            m_reduced.resize(std::min<size_t>(m_reduced.size(), 1));
            reduced = m_reduced.insert(m_reduced.begin(), {state.document, copy});
        }
        state.document = reduced->copy;
    }
    FilterRenderInfo info{.isPreview = true, .fullSize = full, .progress = progress};
    if (request.job.traits.filtersSelection) {
        info.subject = FilterRenderInfo::Subject::Selection;
        info.renderSize = size;
        info.region = {{}, size};
        const CDIBPtr mask
            = state.selection ? request.job.Render(request.job.GetSource(state).GetScaled(size), info) : CDIBPtr();
        return mask ? Veiled(RenderWhole({.state = request.state}, size, progress), mask, request.job.run.veil) : mask;
    }
    state.selection.reset(); // as a limit it is in the job
    if (request.job.run.render && !request.job.Apply(state, info))
        return {};
    return FlattenDocument(state.document, {.depth = PixelDepth::Low}, progress);
}

PreviewResult CPreviewRenderer::RenderPass(const PreviewRequest& request, int coarseness, const Progress& progress)
{
    const PreviewArea area = request.GetArea(coarseness);
    const DocumentState& document = request.state.document;
    PreviewResult result{.isSharp = coarseness == 1};
    Kept& kept = result.isSharp ? m_sharp : m_coarse;
    const bool runsFilter = request.IsOwnPicture() || !kept.IsRendered(request, area);
    QElapsedTimer watch;
    watch.start();
    if (request.IsOwnPicture()) {
        result.kind = PreviewResult::OwnPicture;
        result.pixels = RenderWhole(request, area.renderSize, progress);
        if (result.pixels)
            result.covers = Mapped(result.pixels->GetRect(), area.renderSize, document.GetCanvasSize()).toRect();
    } else if ((result.pixels = RenderPart(request, area, kept, progress))) {
        result.covers = Mapped(area.region, area.renderSize, request.state.GetTargetPixels().GetSize()).toRect();
        result.layerId = document.Find(document.GetSelectedLayerIndex())->GetId();
        result.target = request.state.GetTarget();
    }
    // A pass that was stopped would have taken longer still.
    if (runsFilter && !area.region.isEmpty()) {
        const double cost = double(watch.nsecsElapsed()) / 1e6 / Megapixels(area.region);
        m_msPerMegapixel = result.pixels ? cost : std::max(m_msPerMegapixel, 2 * cost);
    }
    return result;
}

int CPreviewRenderer::ChooseCoarseness(const PreviewRequest& request) const
{
    const PreviewArea area = request.GetArea();
    if (request.job.run.needsFullSize || (!request.IsOwnPicture() && m_sharp.IsRendered(request, area)))
        return 1;
    const double steps = std::sqrt(m_msPerMegapixel * Megapixels(area.region) / FirstPictureMs);
    return int(std::clamp<double>(std::round(steps), 1, MostCoarseness));
}

void CPreviewRenderer::Render(
    const PreviewRequest& request, const Progress& progress, const std::function<void(PreviewResult)>& show)
{
    const auto showPass = [&](int coarseness) {
        const PreviewResult result = progress(0, 1) ? RenderPass(request, coarseness, progress) : PreviewResult();
        if (result.pixels)
            show(result);
        return bool(result.pixels);
    };
    if (const int coarseness = ChooseCoarseness(request); coarseness > 1)
        showPass(coarseness);
    const PreviewArea area = request.GetArea();
    if (!showPass(1) || request.IsOwnPicture() || area.region.size() == area.renderSize || !progress(0, 1))
        return;
    const QSize full = request.state.GetTargetPixels().GetSize();
    const QRect all({}, Scaled(full, std::min(1.0, double(ThumbnailSide) / std::max(full.width(), full.height()))));
    if (const CDIBPtr thumbnail = RenderPart(request, {all.size(), all, all}, m_thumbnail, progress))
        show({.kind = PreviewResult::Thumbnail,
            .pixels = thumbnail,
            .layerId = request.state.document.Find(request.state.document.GetSelectedLayerIndex())->GetId(),
            .target = request.state.GetTarget()});
}

} // namespace orv
