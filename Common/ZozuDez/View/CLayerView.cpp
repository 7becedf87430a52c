#include "Common/ZozuDez/View/CLayerView.h"

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/PImage/Convert.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/RImage/View/ViewGeometry.h"
#include "Common/RImage/View/ZoomSteps.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ZozuDez/View/Private/CViewFrames.h"

#include <QKeyEvent>
#include <QPainter>

namespace orv {

namespace {

constexpr int GlideMs = 200;

// A layer of this size that has nothing but a preview, which may be of any size and cover any part.
CEMLayer StretchedLayer(const CDIBPtr& pixels, QSize size, const QRect& covers = {})
{
    CEMLayer layer(GetBlankPixels(size, pixels->Is16BitPerChannel() ? FormatRGBA64 : FormatBGRA32, Blank::Clear));
    layer.SetPreview(EditTarget::Image, pixels, covers);
    return layer;
}

CDIBPtr Drawable(const CDIBPtr& image)
{
    return image && image->GetBitCount() < 24 ? IP_ConvertPixelFormat(image, FormatBGRA32) : image;
}

} // namespace

struct CLayerView::Display {
    QColor background;
    QImage backgroundTile;
    std::shared_ptr<CMultiMonitorColorManager> screens;
    FrameColours colours;
};

CLayerView::CLayerView(QWidget* parent)
    : QWidget(parent)
    , m_pImageDocument(std::make_unique<DocumentState>())
    , m_zoomMode(ZoomMode::FitWindow)
    , m_pDisplay(std::make_unique<Display>())
    , m_pFrames(std::make_unique<CViewFrames>([this] {
        return m_image || !m_pDocument ? FrameSource{*m_pImageDocument, true}
                                       : FrameSource{m_pDocument->GetState(), false, m_showsPreviews};
    }))
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    m_glide.setDuration(GlideMs);
    m_glide.setEasingCurve(QEasingCurve::OutCubic);
    const auto glided = [this] {
        update();
        Q_EMIT GeometryChanged();
    };
    connect(&m_glide, &QVariantAnimation::valueChanged, this, glided);
    connect(&m_glide, &QVariantAnimation::finished, this, glided);
    connect(m_pFrames.get(), &CViewFrames::OverviewDrawn, this, &CLayerView::OverviewChanged);
    connect(m_pFrames.get(), &CViewFrames::Drawn, this, [this](const QRectF& fraction) {
        const QRectF part = QTransform::fromScale(m_imageSize.width(), m_imageSize.height()).mapRect(fraction);
        const QRect area = ImageToViewRect(part).toAlignedRect().adjusted(-2, -2, 2, 2) & rect();
        if (!m_beingPainted.contains(area))
            update(area);
        Q_EMIT FrameShown();
    });
}

CLayerView::~CLayerView() = default;

// ---- What is shown

void CLayerView::SetDocument(std::shared_ptr<CEMMultiLayerManager> document)
{
    if (document == m_pDocument)
        return;
    if (m_pDocument)
        m_pDocument->disconnect(this);
    m_pDocument = std::move(document);
    if (m_pDocument)
        connect(m_pDocument.get(), &CEMMultiLayerManager::Changed, this, [this] {
            if (!m_image)
                OnContentChanged();
        });
    OnContentChanged();
}

void CLayerView::SetShowPreviews(bool show)
{
    if (std::exchange(m_showsPreviews, show) != show)
        OnContentChanged();
}

void CLayerView::SetImage(const CDIBPtr& image, QSize size)
{
    if (!image && !m_image)
        return;
    *m_pImageDocument = {};
    m_image = {};
    if (const CDIBPtr pixels = Drawable(image)) {
        m_image = image;
        m_pImageDocument->canvasSize = size.isEmpty() ? image->GetSize() : size;
        m_pImageDocument->layers.push_back(
            size.isEmpty() || size == image->GetSize() ? CEMLayer(pixels) : StretchedLayer(pixels, size));
    }
    OnContentChanged();
}

void CLayerView::SetImagePart(const CDIBPtr& pixels, const QRect& covers)
{
    if (!m_image)
        return;
    m_pImageDocument->layers.resize(1);
    if (const CDIBPtr drawable = Drawable(pixels))
        m_pImageDocument->layers.push_back(StretchedLayer(drawable, m_imageSize, covers));
    OnContentChanged();
}

void CLayerView::OnContentChanged()
{
    const bool hasLayers = m_pDocument && m_pDocument->GetLayerCount() > 0;
    const QSize size = m_image ? m_pImageDocument->canvasSize : hasLayers ? m_pDocument->GetCanvasSize() : QSize(0, 0);
    m_pFrames->ContentChanged();
    m_order.start(0, this);
    if (size == m_imageSize)
        return;

    const QPointF centre = CentrePoint();
    const QPointF fraction = m_imageSize.isEmpty()
        ? QPointF(0.5, 0.5)
        : QPointF(centre.x() / m_imageSize.width(), centre.y() / m_imageSize.height());
    if (!m_centreBeforeNew)
        m_centreBeforeNew = centre;
    m_imageSize = size;
    m_glide.stop();
    m_pFrames->Drop();
    Refit({fraction.x() * size.width(), fraction.y() * size.height()});
}

CDIBPtr CLayerView::GetBottomLayerImage() const
{
    const std::optional<CEMLayer> layer = m_pDocument ? m_pDocument->GetLayer(0) : std::nullopt;
    return layer && layer->IsImageLayer() ? layer->GetImage() : GetCurrentPixelLayerImage();
}

CDIBPtr CLayerView::GetCurrentPixelLayerImage() const
{
    const DocumentState document = m_pDocument ? m_pDocument->GetState() : DocumentState();
    for (int index = document.GetSelectedLayerIndex(); index >= 0; --index)
        if (document.Find(index)->IsImageLayer())
            return document.Find(index)->GetImage();
    return m_image;
}

// ---- What has been drawn

QColor CLayerView::GetColourAt(QPoint pixel) const
{
    if (!GetImageRect().contains(pixel))
        return {};
    return m_pFrames->GetColourAt({(pixel.x() + 0.5) / m_imageSize.width(), (pixel.y() + 0.5) / m_imageSize.height()});
}

const QImage& CLayerView::GetOverview() const
{
    return m_pFrames->GetOverview();
}

CDIBPtr CLayerView::GetOverviewPixels() const
{
    return m_pFrames->GetOverviewPixels();
}

bool CLayerView::IsSharp() const
{
    return !m_order.isActive() && !IsGliding() && m_pFrames->IsSharp();
}

void CLayerView::FinishDrawing()
{
    m_glide.stop();
    OrderFrame();
    m_pFrames->Finish();
}

void CLayerView::OrderFrame()
{
    m_order.stop();
    m_centreBeforeNew.reset();
    if (m_imageSize.isEmpty())
        return m_pFrames->Order({});
    if (m_zoom >= 1)
        return m_pFrames->Order({m_imageSize, GetVisibleImageRect()});
    m_pFrames->Order({m_place.size(), (QRect({}, ClientSize()) & m_place).translated(-m_place.topLeft())});
}

// ---- Zoom and place

QSize CLayerView::ClientSize() const
{
    return (QSizeF(size()) * devicePixelRatioF()).toSize();
}

QRectF CLayerView::DrawnPlace() const
{
    return IsGliding() ? m_glide.currentValue().toRectF() : QRectF(m_place);
}

QPointF CLayerView::CentrePoint() const
{
    return (QPointF(m_placedIn.width(), m_placedIn.height()) / 2 - m_place.topLeft()) / m_zoom;
}

double CLayerView::ComputeFitZoom() const
{
    if (ClientSize().isEmpty() || m_imageSize.isEmpty() || m_zoomMode == ZoomMode::ActualSize)
        return 1;
    const int margins = m_zoomMode == ZoomMode::FitWindow ? qRound(2 * m_fitMargin * devicePixelRatioF()) : 0;
    const QSizeF room = (ClientSize() - QSize(margins, margins)).expandedTo({1, 1});
    const double across = room.width() / m_imageSize.width(), down = room.height() / m_imageSize.height();
    const double zoom = m_zoomMode == ZoomMode::FitWidth ? across
        : m_zoomMode == ZoomMode::FitHeight              ? down
                                                         : std::min(across, down);
    return std::clamp(zoom, m_mayShrink ? MinZoom : 1, m_mayEnlarge ? MaxZoom : 1);
}

void CLayerView::Place(QPointF scroll)
{
    m_placedIn = ClientSize();
    m_place = PlaceIn(m_placedIn, m_imageSize.isEmpty() ? QSize(0, 0) : Scaled(m_imageSize, m_zoom), scroll);
    m_order.start(0, this);
    update();
    Q_EMIT GeometryChanged();
}

void CLayerView::PlacePoint(QPointF imagePoint, QPointF at)
{
    Place(imagePoint * m_zoom - at * devicePixelRatioF());
}

void CLayerView::CentreOnImagePoint(QPointF point)
{
    m_glide.stop();
    PlacePoint(point, QRectF(rect()).center());
}

void CLayerView::Refit(QPointF centre)
{
    if (m_zoomMode != ZoomMode::Locked)
        m_zoom = ComputeFitZoom();
    CentreOnImagePoint(centre);
}

void CLayerView::GlideFrom(const QRectF& before)
{
    if (!m_animatesZoom || !isVisible() || before.isEmpty() || before.size() == m_place.size())
        return;
    m_glide.setStartValue(before);
    m_glide.setEndValue(QRectF(m_place));
    m_glide.start();
}

void CLayerView::SetZoomMode(ZoomMode mode)
{
    const QRectF before = DrawnPlace();
    m_zoomMode = mode;
    Refit(CentrePoint());
    GlideFrom(before);
}

void CLayerView::SetFitRules(bool makeSmaller, bool makeLarger)
{
    m_mayShrink = makeSmaller;
    m_mayEnlarge = makeLarger;
    Refit(CentrePoint());
}

void CLayerView::SetFitMargin(int margin)
{
    m_fitMargin = margin;
    Refit(CentrePoint());
}

void CLayerView::SetZoom(double zoom, std::optional<QPointF> fixed)
{
    const QRectF before = DrawnPlace();
    m_glide.stop();
    const QPointF at = fixed.value_or(QRectF(rect()).center()), point = ViewToImagePoint(at);
    m_zoomMode = ZoomMode::Locked;
    m_zoom = std::clamp(zoom, MinZoom, MaxZoom);
    PlacePoint(point, at);
    GlideFrom(before);
}

void CLayerView::StepZoom(int direction, std::optional<QPointF> fixed)
{
    SetZoom(NextZoomStep(m_zoom, direction), fixed);
}

void CLayerView::ZoomTo(const QRect& part)
{
    if (part.isEmpty())
        return;
    const QRectF before = DrawnPlace();
    const QSizeF client = ClientSize();
    m_zoomMode = ZoomMode::Locked;
    m_zoom = std::clamp(std::min(client.width() / part.width(), client.height() / part.height()), MinZoom, MaxZoom);
    CentreOnImagePoint(QRectF(part).center());
    GlideFrom(before);
}

bool CLayerView::IsViewSmallerThanImage() const
{
    return m_place.width() > m_placedIn.width() || m_place.height() > m_placedIn.height();
}

void CLayerView::ScrollBy(QPointF delta)
{
    m_glide.stop();
    Place(delta * devicePixelRatioF() - m_place.topLeft());
}

bool CLayerView::ScrollByKey(const QKeyEvent& event)
{
    const int key = event.key();
    const QPointF way((key == Qt::Key_Right) - (key == Qt::Key_Left), (key == Qt::Key_Down) - (key == Qt::Key_Up));
    if (way.isNull() || !IsViewSmallerThanImage())
        return false;
    const double share = event.modifiers() & Qt::ShiftModifier ? 1 : 0.1;
    ScrollBy({way.x() * width() * share, way.y() * height() * share});
    return true;
}

void CLayerView::KeepViewPosition(const QTransform& geometry)
{
    // The preview of a perspective was seen in this place. Dragged by its sides, one only stretches the picture, whose
    // size stays.
    const QTransform::TransformationType type = geometry.type();
    const bool isStretched
        = type == QTransform::TxShear || (type == QTransform::TxScale && geometry.m11() > 0 && geometry.m22() > 0);
    if (type == QTransform::TxProject || (isStretched && !m_centreBeforeNew))
        return;
    CentreOnImagePoint(geometry.map(std::exchange(m_centreBeforeNew, {}).value_or(CentrePoint())));
}

QRect CLayerView::GetVisibleImageRect() const
{
    if (m_place.isEmpty())
        return {};
    const QRect seen = (QRect({}, m_placedIn) & m_place).translated(-m_place.topLeft());
    const QTransform toImage = QTransform::fromScale(
        double(m_imageSize.width()) / m_place.width(), double(m_imageSize.height()) / m_place.height());
    return toImage.mapRect(QRectF(seen)).toAlignedRect() & GetImageRect();
}

QTransform CLayerView::GetViewTransform() const
{
    if (m_imageSize.isEmpty())
        return {};
    const QRectF place = DrawnPlace();
    const double unit = devicePixelRatioF();
    return {place.width() / m_imageSize.width() / unit, 0, 0, place.height() / m_imageSize.height() / unit,
        place.x() / unit, place.y() / unit};
}

QRectF CLayerView::ViewToImageRect(const QRectF& rect) const
{
    return GetViewTransform().inverted().mapRect(rect);
}

void CLayerView::InvalidateImageRect(const QRectF& rect, int viewMargin)
{
    const double margin = viewMargin + 2;
    update((ImageToViewRect(rect).adjusted(-margin, -margin, margin, margin) & QRectF(this->rect())).toAlignedRect());
}

// ---- Display

void CLayerView::OnDisplayChanged()
{
    m_pDisplay->colours.manager = m_pDisplay->screens ? m_pDisplay->screens->GetForWindow(*this) : nullptr;
    m_pFrames->SetColours(m_pDisplay->colours);
    m_order.start(0, this);
}

void CLayerView::SetBackground(const QColor& colour)
{
    m_pDisplay->background = colour;
    update();
}

void CLayerView::SetBackgroundImage(const QImage& tile)
{
    m_pDisplay->backgroundTile = tile;
    update();
}

void CLayerView::SetGamma(double gamma)
{
    m_pDisplay->colours.tones.SetGamma(gamma);
    OnDisplayChanged();
}

void CLayerView::SetExposureWarning(bool on)
{
    m_pDisplay->colours.tones.SetExposureWarning(on);
    OnDisplayChanged();
}

void CLayerView::SetGreyscaleDisplay(bool on)
{
    if (std::exchange(m_pDisplay->colours.isGrey, on) != on)
        OnDisplayChanged();
}

void CLayerView::SetColorManager(std::shared_ptr<CMultiMonitorColorManager> colours)
{
    m_pDisplay->screens = std::move(colours);
    OnDisplayChanged();
}

void CLayerView::SetColorProfile(const QByteArray& profile)
{
    if (std::exchange(m_pDisplay->colours.profile, profile) != profile)
        OnDisplayChanged();
}

void CLayerView::TakeDisplayOf(const CLayerView& other)
{
    *m_pDisplay = *other.m_pDisplay;
    OnDisplayChanged();
    update();
}

QColor CLayerView::ToScreenColour(const QColor& colour) const
{
    const FrameColours& colours = m_pDisplay->colours;
    QRgb pixel = colour.rgb();
    if (const auto transform = colours.manager ? colours.manager->GetTransform(colours.profile) : nullptr)
        transform->Apply(reinterpret_cast<uint8_t*>(&pixel), 1);
    return QColor::fromRgb(pixel);
}

// ---- Events

bool CLayerView::event(QEvent* event)
{
    if (event->type() == QEvent::ScreenChangeInternal) {
        OnDisplayChanged();
        Refit(CentrePoint());
    }
    return QWidget::event(event);
}

void CLayerView::resizeEvent(QResizeEvent* /*event*/)
{
    Refit(CentrePoint());
}

void CLayerView::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_order.timerId())
        return QWidget::timerEvent(event);
    if (isVisible() || m_imageSize.isEmpty())
        OrderFrame();
    else
        m_order.stop(); // until it is painted
}

void CLayerView::PaintPicture(QPainter& painter, const QRect& area) const
{
    const double unit = devicePixelRatioF();
    const QRect pixels = QTransform::fromScale(unit, unit).mapRect(QRectF(area)).toAlignedRect();
    painter.save();
    painter.scale(1 / unit, 1 / unit);
    const bool isCovered
        = m_pFrames->IsSharp() && !IsGliding() && GetColourAt(GetVisibleImageRect().center()).isValid();
    for (const QRect& part : isCovered && !m_order.isActive() ? QRegion(pixels) - m_place : QRegion(pixels)) {
        painter.fillRect(part, m_pDisplay->background.isValid() ? m_pDisplay->background : Look::Canvas());
        if (!m_pDisplay->backgroundTile.isNull())
            painter.fillRect(part, m_pDisplay->backgroundTile);
    }
    m_pFrames->Paint(painter, DrawnPlace(), pixels, m_imageSize, IsGliding());
    painter.restore();
}

void CLayerView::paintEvent(QPaintEvent* event)
{
    m_beingPainted = event->region().rectCount() == 1 ? event->rect() : QRect();
    OrderFrame();
    m_beingPainted = {};

    QPainter painter(this);
    PaintPicture(painter, event->rect());
    if (!m_imageSize.isEmpty())
        PaintOverlays(painter, event->rect());
}

} // namespace orv
