#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"

#include "Common/LayerEngine/CSelection.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditedPicture.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/CEditSelection.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Filtering/CFilterPreview.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Session/Selective/CSelectiveAdjustment.h"

namespace orv {

CFilterSession::CFilterSession(const Parts& parts, std::span<const FilterEntry> table)
    : m_parts(parts)
    , m_table(table)
{
    connect(&parts.history, &CEditHistory::Moved, this, [this] {
        if (!IsOpen())
            return;
        m_pFilter->OnPictureChanged();
        m_parts.preview.OnPictureChanged();
    });
    connect(&parts.history, &CEditHistory::StepRecorded, &parts.preview, &CFilterPreview::OnPictureChanged);
    connect(&parts.brushes, &CSelectiveAdjustment::StrokeBegun, this, [this] {
        if (IsOpen()) // a filter that does nothing yet wouldn't show where the brush goes
            m_parts.brushes.SuggestOverlay(!m_pFilter->HasChanges());
    });
}

CFilterSession::~CFilterSession() = default;

bool CFilterSession::BeginFilter(QStringView kind, int variant)
{
    const auto entry = std::ranges::find_if(
        m_table, [&](const FilterEntry& one) { return one.kind.compare(kind, Qt::CaseInsensitive) == 0; });
    if (entry == m_table.end() || (IsOpen() && !m_pFilter->GetTraits().opensOtherFilters))
        return false;
    const std::optional<EditState> state = m_parts.work.Prepare();
    const int layer = state ? state->document.GetSelectedLayerIndex() : -1;
    if (layer < 0)
        return false;
    const bool hasPixels
        = (entry->worksOnAnyLayer && entry->worksOnAnyLayer(variant)) || !state->GetTargetPixels().IsEmpty();
    const bool isText = state->document.Find(layer)->IsTextLayer();
    IHostAppCB& host = m_parts.host.GetHost();
    if (!hasPixels && !isText)
        host.ShowError(Str(129009, "An adjustment layer without a mask has no pixels."));
    if (!hasPixels && !(isText && host.ConfirmRasterizeText()))
        return false;

    const Choice choice{&*entry, variant};
    if (IsOpen()) {
        const Choice browser = m_opened;
        CloseForGood();
        m_browser = browser;
    }
    if (hasPixels)
        return Open(choice);
    if (!m_parts.layers.SelectLayers({layer}) || !m_parts.layers.RasterizeTextLayers()) {
        m_browser = {};
        return false;
    }
    m_parts.worker.WhenIdle([this, choice] {
        if (!IsOpen() && !m_parts.picture.GetState().GetTargetPixels().IsEmpty())
            Open(choice);
    });
    return true;
}

bool CFilterSession::Open(Choice choice)
{
    m_parts.tools.RemoveTools();
    m_parts.selection.ResetOptions();
    m_parts.history.BeginGroup();
    m_opened = choice;
    m_pFilter = choice.pEntry->create(m_parts.host, choice.variant);
    if (!m_pFilter) {
        m_parts.tools.RemoveTools();
        m_parts.history.CancelGroup();
        if (const Choice browser = std::exchange(m_browser, {}); browser.pEntry)
            Open(browser);
        return false;
    }
    ShowLayerAlone(true);
    m_parts.preview.SetFilter(m_pFilter.get());
    Q_EMIT FilterOpened();
    return true;
}

void CFilterSession::ShowLayerAlone(bool alone)
{
    alone = alone && m_pFilter->GetTraits().showsLayerAlone;
    if (std::exchange(m_showsLayerAlone, alone) == alone)
        return;
    if (alone)
        m_parts.picture.Document().BeginSoloVisibility();
    else
        m_parts.picture.Document().EndSoloVisibility();
}

bool CFilterSession::BlocksUndo() const
{
    if (!IsOpen())
        return false;
    const FilterTraits traits = m_pFilter->GetTraits();
    return !traits.allowsUndo && !traits.paintsInView && m_parts.brushes.GetAdjustmentTarget().kind == SAKind::None;
}

CUndoRedoParamFilter CFilterSession::MakeRecord(const FilterJob& job, const EditState& state) const
{
    CUndoRedoParamFilter record(m_pFilter->GetFilterName(), state.document.GetSelectedLayerIndex());
    record.kind = GetKind().toString();
    record.settingsText = job.run.settingsText;
    record.page = job.run.page;
    record.target = state.GetTarget();
    record.imageSize = state.document.GetCanvasSize();
    record.isOnNewLayer = job.newLayer.has_value();
    record.filtersSelection = job.traits.filtersSelection;
    record.rendering = m_parts.selection.GetRenderingParams();
    record.channel = job.limits.options.channel;
    record.targeting = job.limits.targeting.params;
    record.brushOrGradient = m_parts.brushes.GetInstructions();
    return record;
}

void CFilterSession::ApplyFilter(Then then)
{
    if (!IsOpen() || m_parts.worker.IsBusy())
        return;
    m_pFilter->PrepareApply();
    if (!m_parts.history.PrepareStep())
        return;
    FilterJob job = m_parts.preview.MakeJob();
    if (job.traits.paintsInView)
        return OnApplied(then);
    if (job.traits.opensOtherFilters || !m_pFilter->HasChanges()) {
        if (then == Then::Close)
            EndFilter();
        return;
    }

    ShowLayerAlone(false); // no part of the step
    const auto ended = [this, then](CPreviewWorker::Outcome outcome) {
        if (outcome == CPreviewWorker::Outcome::Done)
            OnApplied(then);
        else
            ShowLayerAlone(true);
    };
    const EditState state = m_parts.picture.GetState();
    const int index = state.document.GetSelectedLayerIndex();
    job.archiveFolder = job.traits.filtersArchive ? m_parts.picture.Document().GetArchiveFolder() : QString();
    const auto apply = [job](EditState& changed, CPreviewWorker::Job& running) {
        return job.Apply(changed, {.fullSize = changed.document.GetCanvasSize(), .progress = running.GetProgress()});
    };
    const std::optional<FrequencySplit> split = m_pFilter->GetFrequencySplit();
    if (!(split ? m_parts.layers.SplitFrequencies(index, split->radius, split->selectsLowPass, ended)
                : m_parts.work.Run(MakeRecord(job, state), apply, ended)))
        ShowLayerAlone(true);
}

void CFilterSession::OnApplied(Then then)
{
    m_parts.history.EndGroup(
        CUndoRedoParamContainer(m_pFilter->GetFilterName(), m_parts.picture.Document().GetSelectedLayerIndex()));
    m_parts.history.BeginGroup();
    m_parts.preview.SetFilter(nullptr);
    m_parts.brushes.PutMaskAside();
    m_pFilter->OnApplied(then == Then::KeepOpen);
    Q_EMIT FilterApplied();
    if (then == Then::Close)
        return EndFilter();
    FilterOptions options = m_parts.selection.GetOptions();
    options.channel = ChannelMode::None;
    m_parts.selection.SetOptions(options);
    ShowLayerAlone(true);
    m_parts.preview.SetFilter(m_pFilter.get());
}

void CFilterSession::EndFilter()
{
    if (!IsOpen())
        return;
    m_parts.worker.Cancel();
    m_parts.worker.WhenIdle([this, filter = m_pFilter.get()] {
        if (filter != m_pFilter.get())
            return;
        const Choice browser = m_browser;
        CloseForGood();
        if (browser.pEntry)
            Open(browser);
    });
}

void CFilterSession::CloseForGood()
{
    m_browser = {};
    if (!IsOpen())
        return;
    Q_EMIT FilterClosing();
    m_parts.preview.SetFilter(nullptr);
    m_parts.tools.CancelPending();
    m_parts.tools.RemoveTools();
    ShowLayerAlone(false);
    // It is usually the page's own button that brings us here.
    m_closed.push_back(std::move(m_pFilter));
    QMetaObject::invokeMethod(
        this, [this] { m_closed.clear(); }, Qt::QueuedConnection);
    m_parts.history.CancelGroup();
    m_parts.brushes.Reset();
    m_parts.selection.ResetOptions();
    Q_EMIT FilterClosed();
}

CDIBAndCachedVersions CFilterSession::GetSource() const
{
    return FilterJob{.traits = IsOpen() ? m_pFilter->GetTraits() : FilterTraits()}.GetSource(
        m_parts.picture.GetState());
}

CDIBPtr CFilterSession::GetSourceImage() const
{
    return GetSource().GetVersion();
}

CDIBPtr CFilterSession::GetSourceThumbnail(int longerSide) const
{
    return GetSource().GetThumbnail(longerSide);
}

const ImageHistogram& CFilterSession::GetHistogram()
{
    const CDIBAndCachedVersions source = GetSource();
    if (std::exchange(m_histogramStamp, source.GetStamp()) != source.GetStamp())
        m_histogram = ImageHistogram(source.GetVersion());
    return m_histogram;
}

} // namespace orv
