#include "Common/ZozuDez/Session/Filtering/CFilterPreview.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Fill.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/Filtering/CPreviewRenderer.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustment.h"

namespace orv {

namespace {

// In the place of the filter: a colour where the brush has been.
void MakeVeil(FilterJob& job, ColorQuad colour)
{
    job.run = {.reach = FilterReach::Pixel};
    job.run.render = [colour](const CDIBPtr& source, const FilterRenderInfo&) {
        const CDIBPtr veil
            = CDIBFactory::GetInstance()->GetSimilarDIB(*source, source->GetWidth(), source->GetHeight());
        return veil && IP_Fill(veil, colour) ? veil : CDIBPtr();
    };
    job.newLayer.reset();
    job.limits.options = {.opacity = 75};
}

} // namespace

CFilterPreview::CFilterPreview(
    CEditedPicture& picture, CEditSelection& selection, CSelectiveAdjustment& brushes, CPreviewWorker& worker)
    : m_picture(picture)
    , m_selection(selection)
    , m_brushes(brushes)
    , m_worker(worker)
{
    connect(&selection, &CEditSelection::LimitsChanged, this, &CFilterPreview::Invalidate);
    connect(&brushes, &CSelectiveAdjustment::MaskChanged, this, &CFilterPreview::Invalidate);
    for (const auto signal : {&CSelectiveAdjustment::OverlayChanged, &CSelectiveAdjustment::TargetChanged})
        connect(&brushes, signal, this, [this] { // the veil takes the filter's place, or gives it back
            ++m_valuesVersion;
            Invalidate();
        });
    connect(&worker, &CPreviewWorker::BusyChanged, this, &CFilterPreview::Invalidate); // long work cancels previews
}

CFilterPreview::~CFilterPreview() = default;

void CFilterPreview::SetView(IViewTabManager* view)
{
    m_pView = view;
    Invalidate();
}

void CFilterPreview::SetFilter(IEditFilter* filter)
{
    m_pFilter = filter;
    m_pRenderer = filter ? std::make_shared<CPreviewRenderer>() : nullptr;
    m_isSuspended = m_showsOriginal = false;
    m_settingsText = filter ? filter->GetRun().settingsText : QString();
    Clear();
    if (m_pView)
        m_pView->SelectTab(filter ? ViewTab::Preview : ViewTab::Current);
    Invalidate();
}

void CFilterPreview::Clear()
{
    m_worker.CancelPreviews();
    m_picture.Document().DiscardProcessedImages();
    if (m_pView)
        m_pView->SetViewImage({});
}

FilterJob CFilterPreview::MakeJob() const
{
    FilterJob job{m_pFilter->GetRun(), m_pFilter->GetTraits(), m_selection.GetLimits(), m_pFilter->GetNewLayer(), {}};
    job.limits.brush = m_brushes.GetMask();
    if (!job.traits.hasChannels)
        job.limits.options.channel = ChannelMode::None;
    return job;
}

void CFilterPreview::UpdatePreview()
{
    if (!m_pFilter)
        return;
    // A sheet may have turned to a page that shows itself.
    if (m_pFilter->GetTraits().previewsItself && m_key)
        Clear();
    const QString text = m_pFilter->GetRun().settingsText;
    if (text.isEmpty() || text != m_settingsText) {
        ++m_valuesVersion;
        m_key.reset();
    }
    m_settingsText = text;
    if (m_pFilter->HasChanges())
        m_brushes.SuggestOverlay(false);
    ShowOriginal(false);
    Request();
}

void CFilterPreview::SuspendPreview(bool suspend)
{
    m_isSuspended = suspend;
    Request();
}

void CFilterPreview::ShowOriginal(bool show)
{
    if (m_pFilter && m_pView && std::exchange(m_showsOriginal, show) != show)
        m_pView->SelectTab(show ? ViewTab::Current : ViewTab::Preview);
}

void CFilterPreview::Invalidate()
{
    m_key.reset();
    Request();
}

std::optional<PreviewRequest> CFilterPreview::MakeRequest() const
{
    if (!m_pFilter || !m_pView || m_isSuspended || m_worker.IsBusy())
        return {};
    PreviewRequest request{m_picture.GetState(), MakeJob(), m_pView->GetViewport(), m_valuesVersion};
    if (m_brushes.IsOverlayShown() && !request.job.limits.brush.IsEmpty())
        MakeVeil(request.job, m_brushes.GetOverlayColour());
    if (request.job.traits.previewsItself || !request.job.run.render || request.viewport.visible.isEmpty())
        return {};
    return request;
}

void CFilterPreview::Request()
{
    std::optional<PreviewRequest> request = MakeRequest();
    if (!request)
        return;
    const PreviewArea area = request->GetArea();
    if (area.visible.isEmpty()
        || (m_key && m_key->renderSize == area.renderSize && m_key->region.contains(area.visible)))
        return;
    m_key = {area.renderSize, area.visible};
    m_worker.Request([this, renderer = m_pRenderer, request = std::move(*request)](CPreviewWorker::Job& job) {
        renderer->Render(request, job.GetProgress(),
            [&](PreviewResult result) { job.Deliver([this, result = std::move(result)] { Show(result); }); });
    });
}

void CFilterPreview::Show(const PreviewResult& result)
{
    CEMMultiLayerManager& document = m_picture.Document();
    if (result.kind == PreviewResult::Thumbnail)
        return document.SetLayerProcessedOverview(result.pixels, document.IndexOfLayer(result.layerId), result.target);
    const bool isLayer = result.kind == PreviewResult::OfLayer;
    if (isLayer)
        document.SetLayerProcessedImage(
            result.pixels, document.IndexOfLayer(result.layerId), result.target, result.covers);
    if (m_pView)
        m_pView->SetViewImage(isLayer ? ViewImage() : ViewImage{result.pixels, result.covers.size()});
    Q_EMIT PreviewShown(result.isSharp);
}

void CFilterPreview::ShowFullScreenPreview()
{
    if (!m_pView || m_picture.Document().GetLayerCount() == 0)
        return;
    PreviewRequest request{.state = m_picture.GetState(), .job = m_pFilter ? MakeJob() : FilterJob()};
    const QSize canvas = request.state.document.GetCanvasSize(), screen = m_pView->GetScreenSize();
    // A crop would enlarge what a reduced copy has lost.
    const bool isReduced = !request.job.traits.changesAllLayers && !request.job.run.needsFullSize;
    const QSize size = isReduced ? canvas.scaled(screen, Qt::KeepAspectRatio).boundedTo(canvas) : canvas;
    const auto picture = std::make_shared<CDIBPtr>();
    const auto render = [request, size, picture](CPreviewWorker::Job& job) {
        *picture = CPreviewRenderer().RenderWhole(request, size.expandedTo({1, 1}), job.GetProgress());
        return *picture ? std::function<void()>([] {}) : nullptr;
    };
    m_worker.Run(Str(138008, "Full-screen preview"), render,
        [this, picture](CPreviewWorker::Outcome outcome) { // once the progress has gone
            if (outcome == CPreviewWorker::Outcome::Done && m_pView)
                m_pView->ShowFullScreen(*picture);
        });
}

} // namespace orv
