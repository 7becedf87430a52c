#include "Common/ZozuDez/Develop/CDevelopPreview.h"

#include "Common/PImage/Develop/CDevelopProcessor.h"
#include "Common/PImage/Develop/DevelopProcessing.h"
#include "Common/ThemeLib/ScreenMessage.h"
#include "Common/Utils/QtValues.h"
#include "Common/ZozuDez/Develop/CLocalMasks.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Common/ZozuDez/View/CEditViewTool.h"
#include "Common/ZozuDez/View/CViewTabManager.h"
#include "Common/ZozuDez/View/Pickers/CColorSelectInfo.h"

#include <QAbstractButton>

namespace orv {

namespace {

using DetailView = DevelopRenderSettings::DetailView;
using Cropping = DevelopGeometry::Cropping;

constexpr int FitMargin = 16;

double FitScale(QSize picture, QSizeF room)
{
    return std::clamp(std::min(room.width() / picture.width(), room.height() / picture.height()), 0.01, 1.0);
}

QRectF Stretched(const QRectF& rect, QSize from, QSize to)
{
    return QTransform::fromScale(double(to.width()) / from.width(), double(to.height()) / from.height()).mapRect(rect);
}

} // namespace

struct CDevelopPreview::Order {
    CDIBPtr source;
    CDevelopParams params;
    DevelopRenderSettings settings;
    DevelopGeometry geometry;
    QSize size; // of the developed picture
    ViewTab tab;
    EditViewport zoomed = {}; // empty while the whole picture is sharp enough
    QRect spot = {};
    bool beginsWithDraft = false;
};

struct CDevelopPreview::Frame {
    CDIBPtr whole, part = {}, spot = {};
    QRect covers = {};
    std::optional<DevelopStatistics> statistics = {};
};

struct CDevelopPreview::Processors {
    CDevelopProcessor whole, part, spot;
    CLocalMasks masks;

    Frame Render(const Order& order, const CDevelopParams& params, DevelopRenderSettings settings)
    {
        whole.SetRenderSettings(settings);
        Frame frame{whole.Render(order.source, params)};
        if (frame.whole && settings.statistics)
            frame.statistics = whole.GetStatistics();
        settings.statistics = settings.analyseLighting = false;
        if (frame.whole && !order.spot.isEmpty() && settings.detail != DetailView::Skipped) {
            settings.scale = 1;
            settings.rect = order.spot;
            spot.SetRenderSettings(settings);
            frame.spot = spot.Render(order.source, params);
        }
        if (!frame.whole || order.zoomed.visible.isEmpty())
            return frame;

        settings.scale = std::min(order.zoomed.scale, 1.0);
        part.SetRenderSettings(settings);
        const QSize size = part.GetOutputSize(order.source, params);
        settings.rect = Stretched(order.zoomed.visible, order.size, size).toAlignedRect() & QRect({}, size);
        part.SetRenderSettings(settings);
        frame.part = part.Render(order.source, params);
        frame.covers = Stretched(settings.rect, size, order.size).toRect();
        return frame;
    }
};

CDevelopPreview::CDevelopPreview(CDevelopSession& session, CViewTabManager& canvas)
    : m_session(session)
    , m_canvas(canvas)
{
    View().SetFitMargin(FitMargin);
    connect(&session, &CDevelopSession::Opened, this, &CDevelopPreview::OnOpened);
    connect(&session, &CDevelopSession::Changed, this, &CDevelopPreview::Request);
    connect(&canvas, &CViewTabManager::ViewportChanged, this, &CDevelopPreview::Request);
    connect(&canvas, &CViewTabManager::TabChanged, this, &CDevelopPreview::Request);
    OnOpened();
}

CDevelopPreview::~CDevelopPreview()
{
    m_worker.Stop();
}

CEditDIBView& CDevelopPreview::View() const
{
    return m_canvas.View();
}

void CDevelopPreview::OnOpened()
{
    EndTool();
    m_worker.CancelPreviews();
    // What the stages hold is let go of on the worker.
    m_worker.Request([old = std::exchange(m_pProcessors, std::make_shared<Processors>())](auto&) {});
    m_viewing = {.maskColour = m_viewing.maskColour};
    m_pixels = {};
    m_statistics = {};
    m_originalGeometry.reset();
    m_canvas.SetTabImage(ViewTab::Original, {});
    if (!m_session.IsOpen())
        m_canvas.SetTabImage(ViewTab::Current, {});
    Q_EMIT Measured();
}

// What changes in one turn of the event loop is rendered once.
void CDevelopPreview::Request()
{
    if (!std::exchange(m_isRequested, true))
        QMetaObject::invokeMethod(this, &CDevelopPreview::Render, Qt::QueuedConnection);
}

CDevelopPreview::Order CDevelopPreview::MakeOrder()
{
    const DevelopPicture& picture = m_session.GetPicture();
    const ViewTab tab = m_canvas.GetCurrentTab();
    CDevelopParams params = m_session.GetParams();
    const bool changesDetail
        = params.Sharpening != m_ordered.Sharpening || params.NoiseReduction != m_ordered.NoiseReduction;
    m_ordered = params;
    if (tab == ViewTab::Original) { // in the same frame, so that the eye can compare
        params = m_session.GetDefaults();
        params.CopySelectedGroups(
            m_ordered, DevelopGroupSelection::Geometry() | DevelopGroupSelection{DevelopGroup::ColorProfile});
    } else if (m_viewing.colourRange >= 0) {
        params.ColorWheel.Active = params.ColorWheel.ShowSelectionMask = true;
        params.ColorWheel.SelectedIndex = m_viewing.colourRange;
    }

    const std::optional<ShownMask> mask = tab == ViewTab::Original ? std::nullopt : m_viewing.mask;
    if (mask) {
        SelectiveAdjustmentEntry& entry = params.GetSelectiveGroup(mask->kind, mask->family).Entries[mask->index];
        entry.Selected = true;
        params.TuningBrushes.OverlayColour = ToColorRef(m_viewing.maskColour); // that of all masks
        entry.Active |= !entry.HasAdjustment();                                // without values it is stored as off
    }

    const DevelopGeometry geometry(params, picture.raw ? picture.raw->orientation : SensorOrientation(),
        m_viewing.isUncropped ? Cropping::Uncropped : Cropping::Cropped);
    const QSize size = GetDevelopedSize(picture.source->GetSize(), geometry);
    // Another scale reduces the source anew, which a drag can't wait for.
    if (m_session.IsSettled() || m_fitScale == 0)
        m_fitScale = FitScale(size, (QSizeF(View().size()) - QSizeF(2, 2) * FitMargin) * View().devicePixelRatioF());

    Order order{picture.source, params,
        {.raw = picture.raw,
            .scale = m_fitScale,
            .uncropped = m_viewing.isUncropped,
            .format = FormatBGRA32,
            .keepsStages = true,
            .detail = m_viewing.detail,
            .maskOverlay = mask.has_value(),
            .statistics = tab != ViewTab::Original,
            .earlyHistogram = m_viewing.showsCameraTones,
            .analyseLighting = tab != ViewTab::Original},
        geometry, size, tab};
    if (View().GetImageSize() == size && m_fitScale < 1 && View().GetZoom() > m_fitScale * 1.1)
        order.zoomed = m_canvas.GetViewport();
    if (const QSize spot = m_viewing.spotSize.boundedTo(size); !spot.isEmpty()) {
        const auto start = [](double centre, int side, int whole) {
            return std::clamp(int(centre * whole) - side / 2, 0, whole - side);
        };
        order.spot = {QPoint(start(m_viewing.spotCentre.x(), spot.width(), size.width()),
                          start(m_viewing.spotCentre.y(), spot.height(), size.height())),
            spot};
    }
    order.beginsWithDraft = !m_pixels || (!m_session.IsSettled() && !changesDetail);
    return order;
}

void CDevelopPreview::Render()
{
    if (!std::exchange(m_isRequested, false) || !m_session.IsOpen())
        return;
    m_worker.Request([this, processors = m_pProcessors, order = std::make_shared<const Order>(MakeOrder())](
                         CPreviewWorker::Job& job) {
        CDevelopParams params = order->params;
        params.m_progress = job.GetProgress();
        processors->masks.GiveMasks(params, order->source, order->settings.raw.get());
        const auto render = [&](const DevelopRenderSettings& settings) {
            const Frame frame = processors->Render(*order, params, settings);
            if (job.IsStopped())
                return false;
            job.Deliver([this, order, frame] { ShowFrame(*order, frame); });
            return bool(frame.whole);
        };
        DevelopRenderSettings draft = order->settings;
        draft.statistics = draft.analyseLighting = false;
        if (draft.detail == DetailView::Picture)
            draft.detail = DetailView::Skipped;
        if (!order->beginsWithDraft || render(draft))
            render(order->settings);
    });
}

void CDevelopPreview::ShowFrame(const Order& order, const Frame& frame)
{
    if (!frame.whole) {
        Q_EMIT Failed();
        return;
    }
    if (order.tab == ViewTab::Original)
        m_originalGeometry = order.geometry;
    else if (m_originalGeometry != order.geometry) { // stands in until the original is wanted
        m_originalGeometry.reset();
        m_canvas.SetTabImage(ViewTab::Original, {frame.whole, order.size});
    }
    m_canvas.SetTabImage(order.tab, {frame.whole, order.size});
    if (frame.part && order.tab == m_canvas.GetCurrentTab())
        View().SetImagePart(frame.part, frame.covers);
    if (frame.spot)
        Q_EMIT SpotRendered(frame.spot);
    if (order.tab == ViewTab::Original)
        return;
    m_pixels = frame.whole;
    Q_EMIT Rendered();
    if (frame.statistics) {
        m_statistics = *frame.statistics;
        Q_EMIT Measured();
    }
}

void CDevelopPreview::Wait()
{
    do {
        Render();
        m_worker.Wait();
    } while (m_isRequested);
}

void CDevelopPreview::ShowFullScreen()
{
    if (!m_session.IsOpen())
        return;
    const double scale = FitScale(m_session.GetMapper().GetOutputSize(), m_canvas.GetScreenSize());
    m_worker.Run(
        {},
        [this, scale, picture = m_session.GetPicture(), params = m_session.GetParams()](
            CPreviewWorker::Job&) -> std::function<void()> {
            const CDIBPtr shown = ApplyDevelopProcessing(picture.source, params, {.raw = picture.raw, .scale = scale});
            return [this, shown] { shown ? m_canvas.ShowFullScreen(shown) : Q_EMIT Failed(); };
        },
        [this](auto) { Request(); });
}

void CDevelopPreview::ShowMessage(const QString& text) const
{
    ::ShowScreenMessage(&View(), text);
}

QColor CDevelopPreview::GetColourAt(QPointF part) const
{
    if (!m_pixels)
        return {};
    const QPoint pixel(
        int(std::floor(part.x() * m_pixels->GetWidth())), int(std::floor(part.y() * m_pixels->GetHeight())));
    return SampleColour(m_pixels, pixel, SampleFormat::Bits8, false);
}

QColor CDevelopPreview::GetSourceColourAt(QPointF part) const
{
    if (!m_session.IsOpen() || !m_session.GetParams().Exposure.IsBlackAndWhite())
        return GetColourAt(part);
    const DevelopPicture& picture = m_session.GetPicture();
    const CDevelopGeometryMapper mapper = GetMapper();
    const QSize size = mapper.GetOutputSize();
    const QPoint pixel = mapper.MapToSource({part.x() * size.width(), part.y() * size.height()}).toPoint();
    const QColor values
        = SampleColour(picture.source, pixel, picture.raw ? SampleFormat::Bits16 : SampleFormat::Bits8, false);
    if (!picture.raw || !values.isValid())
        return values;
    const QRgba64 sensor = values.rgba64();
    const ColorQuad colour = SampleRawPixelColor({sensor.red(), sensor.green(), sensor.blue(), sensor.green()},
        *picture.raw, m_session.GetParams().WhiteBalance);
    return {colour.red, colour.green, colour.blue};
}

CDevelopGeometryMapper CDevelopPreview::GetMapper() const
{
    return m_session.GetMapper(m_viewing.isUncropped ? Cropping::Uncropped : Cropping::Cropped);
}

// ---- Tools

void CDevelopPreview::StartTool(std::unique_ptr<CEditViewTool> tool, QAbstractButton* button)
{
    EndTool();
    m_pTool = std::move(tool);
    m_pToolButton = button;
    button->setChecked(true);
    View().SetTool(m_pTool.get());
}

bool CDevelopPreview::EndTool()
{
    if (!m_pTool)
        return false;
    View().SetTool(nullptr);
    m_pTool.release()->deleteLater(); // it may be the one that asks
    if (QAbstractButton* button = std::exchange(m_pToolButton, nullptr))
        button->setChecked(false);
    m_session.Settle();
    return true;
}

QAbstractButton* CDevelopPreview::GetToolButton() const
{
    return m_pToolButton;
}

} // namespace orv
