#include "Common/RImage/View/ImageView.h"

#include "Common/PImage/Convert.h"
#include "Common/RImage/View/ViewGeometry.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QStyleHints>
#include <QWindow>

#include <cmath>

namespace orv {

namespace {

constexpr double MaxDrawnPixels = 50'000'000; // of a drawing
constexpr int SettledMs = 120;
constexpr int GlideMs = 200;

} // namespace

ImageView::ImageView(QWidget* parent)
    : QWidget(parent)
    , m_loader(std::make_unique<CPageLoader>(m_port, [this](const ViewPage& page) { TakePage(page); }))
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    m_glide.setDuration(GlideMs);
    m_glide.setEasingCurve(QEasingCurve::OutCubic);
    connect(&m_glide, &QVariantAnimation::valueChanged, this, [this] { Redraw(); });
    connect(&m_glide, &QVariantAnimation::finished, this, [this] { Redraw(); });
}

ImageView::~ImageView()
{
    m_port.Close();
}

QSize ImageView::ClientSize() const
{
    const double scale = devicePixelRatioF();
    return {int(std::lround(width() * scale)), int(std::lround(height() * scale))};
}

QSize ImageView::FitRoom() const
{
    const int margins = int(std::lround(2 * m_fitMargin * devicePixelRatioF()));
    return (ClientSize() - QSize(margins, margins)).expandedTo({1, 1});
}

// ---- The picture

void ImageView::SetImage(std::shared_ptr<Image> image, const ViewPage& known)
{
    m_loader->Stop();
    m_glide.stop();
    m_image = std::move(image);
    m_turnDegrees = 0;
    if (m_early.image != m_image)
        m_early = {};
    m_hasOrdered = false;
    m_page = known.isSubstitute ? ViewPage() : known;
    m_substitute = known.isSubstitute ? known : ViewPage();
    m_page.nativeSize = known.nativeSize;
    m_lens.Begin(m_image ? known : ViewPage());
    if (m_image) {
        Refit();
        OrderPixels();
    }
    Redraw();
    Q_EMIT PageChanged();
}

void ImageView::SetPreview(const ViewPage& thumbnail)
{
    if (!m_image || m_page.isComplete || m_substitute.HasPixels())
        return;
    m_substitute = thumbnail;
    m_lens.Begin(thumbnail);
    if (m_page.nativeSize.isEmpty()) {
        m_page.nativeSize = thumbnail.nativeSize;
        Refit();
    }
    Redraw();
}

void ImageView::SetPage(int page)
{
    if (!m_image || page == m_page.page || page < 0 || page >= m_page.pageCount)
        return;
    m_loader->Stop();
    m_page.page = page;
    m_page.isComplete = false;
    m_hasOrdered = false;
    OrderPixels();
}

void ImageView::SetTurn(int degrees)
{
    const int further = (degrees - std::exchange(m_turnDegrees, degrees) + 360) % 360;
    if (further == 0)
        return;
    m_loader->Stop();
    m_page = Turned(m_page, further);
    m_substitute = Turned(m_substitute, further);
    m_lens.Begin(m_page.HasPixels() ? m_page : m_substitute);
    m_hasOrdered = false;
    Refit();
    OrderPixels();
    Q_EMIT PageChanged();
}

void ImageView::Reload()
{
    if (m_image)
        LoadAnew(m_image->OpenAgain());
}

void ImageView::ReloadFrom(const QString& path)
{
    LoadAnew(OpenImageShared(path));
}

void ImageView::LoadAnew(std::shared_ptr<Image> image)
{
    m_loader->Stop();
    m_early = {};
    m_image = std::move(image);
    m_page.isComplete = false;
    m_hasOrdered = false;
    OrderPixels();
}

// Asks for the pixels that the zoom needs, unless they are there or on their way.
void ImageView::OrderPixels()
{
    if (!m_image || ClientSize().isEmpty())
        return;
    const QSize native = m_page.nativeSize;
    // Drawings are drawn anew at each zoom, as far as memory goes.
    const double most = m_page.isDrawing ? std::sqrt(MaxDrawnPixels / (double(native.width()) * native.height())) : 1;
    QSize box = native.isEmpty() ? FitRoom() : Scaled(native, std::min(m_zoom, most));
    // Fitted, the picture has exactly the pixels of the screen. Zoomed in, all of them: the next step needs them too.
    const bool isFitted = m_place.width() <= ClientSize().width() && m_place.height() <= ClientSize().height();
    if (!native.isEmpty() && (!isFitted || m_needsAllPixels) && !m_page.isDrawing)
        box = LimitPixels(native, MaxShownPixels);
    const bool serves
        = m_page.isComplete && (!m_page.dib || m_page.dib->GetWidth() + 1 + box.width() / 1000 >= box.width());
    const bool isOnItsWay = m_hasOrdered && m_ordered.width() >= box.width() && m_ordered.height() >= box.height();
    if (isOnItsWay || (serves && !(m_page.isAnimated && !m_hasOrdered)))
        return;

    m_hasOrdered = true;
    if (m_early.loader) {
        m_ordered = m_early.box.isEmpty() ? QSize(INT_MAX, INT_MAX) : m_early.box;
        m_retired = std::exchange(m_loader, std::exchange(m_early, {}).loader);
        m_loader->HandOver(
            m_port, [this](const ViewPage& page) { TakePage(page); }, GetColorManager());
        return;
    }
    if (m_page.HasPixels())
        m_substitute = m_page; // until there are more
    m_page.isComplete = false;
    m_ordered = box;
    m_loader->Load({.image = m_image,
        .page = m_page.page,
        .box = box == native ? QSize() : box,
        .useRawPreview = m_useRawPreview,
        .animate = m_animates,
        .colours = GetColorManager(),
        .turnDegrees = m_turnDegrees});
}

void ImageView::TakePage(const ViewPage& page)
{
    const QSize before = m_page.nativeSize;
    // What stands there has other proportions: it stays until there are pixels to replace it.
    if (!page.HasPixels() && !page.isComplete && m_substitute.HasPixels() && !m_substitute.isSubstitute
        && page.nativeSize != before)
        return;
    const QRect drawn = m_page.dib == page.dib ? m_page.decoded : QRect();
    m_page = page;
    if (page.dib && page.dib->GetPixelFormat() != FormatBGR24 && page.dib->GetPixelFormat() != FormatGray8)
        m_page.dib = IP_ConvertPixelFormat(page.dib, FormatBGR24);
    if (page.isComplete && page.HasPixels())
        m_substitute = {};
    if (page.nativeSize != before && !page.nativeSize.isEmpty()) {
        Refit();
        m_resized.start(0, this); // perhaps its true size asks for other pixels
    }
    if (page.isComplete) {
        m_lens.GetResult().HasPixels() ? m_lens.Start(m_page) : m_lens.Begin(m_page); // it never shows itself first
        Redraw();
    } else if (m_lens.Grow(m_page))
        Redraw();
    else if (page.HasPixels()) // only the new rows: the last answer shall not find the window busy
        Redraw(PlaceOfPart((QRegion(page.decoded) - drawn).boundingRect(), page.dib->GetSize(), m_place)
                   .adjusted(-2, -2, 2, 2));
    Q_EMIT PageChanged();
}

// ---- Zoom and place

double ImageView::ComputeFitZoom(QSize native) const
{
    if (ClientSize().isEmpty() || native.isEmpty() || m_zoomMode == ZoomMode::ActualSize)
        return 1;
    const QSize client = m_zoomMode == ZoomMode::FitWindow ? FitRoom() : ClientSize();
    const double across = double(client.width()) / native.width(), down = double(client.height()) / native.height();
    double zoom = m_zoomMode == ZoomMode::FitWidth ? across
        : m_zoomMode == ZoomMode::FitHeight        ? down
                                                   : std::min(across, down);
    zoom = std::clamp(zoom, MinZoom, MaxZoom);
    if (zoom < 1 && !m_mayShrink)
        return 1;
    return zoom > 1 && !m_mayEnlarge ? 1 : zoom;
}

QSize ImageView::GetFitBox(QSize native) const
{
    return native.isEmpty() ? FitRoom() : Scaled(native, std::min(ComputeFitZoom(native), 1.0));
}

bool ImageView::WantsAllPixels() const
{
    return m_needsAllPixels || (m_zoomMode != ZoomMode::FitWindow && IsScrollable());
}

void ImageView::SetZoomMode(ZoomMode mode)
{
    const QRect before = m_place;
    m_zoomMode = mode;
    Refit();
    OrderPixels();
    GlideFrom(before);
}

void ImageView::SetFitMargin(int margin)
{
    m_fitMargin = margin;
    Refit();
    m_resized.start(SettledMs, this); // mostly the size changes with it
}

void ImageView::GlideFrom(const QRect& before)
{
    if (!m_animatesZoom || before.isEmpty() || before.size() == m_place.size())
        return;
    const QVariant from = IsGliding() ? m_glide.currentValue() : before;
    m_glide.stop();
    m_glide.setStartValue(from);
    m_glide.setEndValue(m_place);
    m_glide.start();
}

void ImageView::SetFitRules(bool makeSmaller, bool makeLarger)
{
    m_mayShrink = makeSmaller;
    m_mayEnlarge = makeLarger;
    Refit();
    OrderPixels();
}

void ImageView::Refit()
{
    if (!m_place.isEmpty()) // else the size of the next picture isn't known yet
        m_keptScroll = GetScrollFraction();
    if (m_zoomMode != ZoomMode::Locked)
        m_zoom = ComputeFitZoom(m_page.nativeSize);
    Place({});
    SetScrollFraction(m_keptScroll);
    Redraw();
}

void ImageView::SetZoom(double zoom, std::optional<QPointF> fixed)
{
    const double scale = devicePixelRatioF();
    const QSize client = ClientSize();
    const QPointF at = fixed ? *fixed * scale : QPointF(client.width(), client.height()) / 2;
    const QPointF point = QPointF(at.x() - m_place.left(), at.y() - m_place.top()) / m_zoom;
    m_zoomMode = ZoomMode::Locked;
    m_zoom = std::clamp(zoom, MinZoom, MaxZoom);
    m_isHurried = m_isDrawingSlow && m_refine.isActive();
    m_refine.start(SettledMs, this);
    const QRect before = m_place;
    Place(point * m_zoom - at);
    GlideFrom(before);
    OrderPixels();
    Redraw();
}

void ImageView::ZoomTo(const QRect& part)
{
    const QSize client = ClientSize();
    if (part.isEmpty() || client.isEmpty())
        return;
    m_zoomMode = ZoomMode::Locked;
    m_zoom = std::clamp(
        std::min(double(client.width()) / part.width(), double(client.height()) / part.height()), MinZoom, MaxZoom);
    const QRect before = m_place;
    Place(QRectF(part).center() * m_zoom - QPointF(client.width(), client.height()) / 2);
    GlideFrom(before);
    OrderPixels();
    Redraw();
}

void ImageView::Place(QPointF scroll)
{
    m_place
        = PlaceIn(ClientSize(), m_page.nativeSize.isEmpty() ? QSize(0, 0) : Scaled(m_page.nativeSize, m_zoom), scroll);
    Q_EMIT GeometryChanged();
}

bool ImageView::IsScrollable() const
{
    return m_place.width() > ClientSize().width() || m_place.height() > ClientSize().height();
}

void ImageView::ScrollBy(QPoint delta)
{
    const QPoint before = m_place.topLeft();
    Place(QPointF(delta - before));
    MoveDrawing(m_place.topLeft() - before);
    if (m_place.topLeft() != before)
        Q_EMIT Scrolled(delta);
}

bool ImageView::ScrollByKey(const QKeyEvent& event)
{
    if (!IsScrollable())
        return false;
    const QSize client = ClientSize();
    const QSize step = event.modifiers() & Qt::ShiftModifier ? client : client / 10 + QSize(1, 1);
    switch (event.key()) {
    case Qt::Key_Left:
        ScrollBy({-step.width(), 0});
        return true;
    case Qt::Key_Right:
        ScrollBy({step.width(), 0});
        return true;
    case Qt::Key_Up:
        ScrollBy({0, -step.height()});
        return true;
    case Qt::Key_Down:
        ScrollBy({0, step.height()});
        return true;
    default:
        return false;
    }
}

QPointF ImageView::GetScrollFraction() const
{
    const QSize room = m_place.size() - ClientSize();
    return {room.width() > 0 ? -double(m_place.left()) / room.width() : 0.5,
        room.height() > 0 ? -double(m_place.top()) / room.height() : 0.5};
}

void ImageView::SetScrollFraction(QPointF fraction)
{
    const QSize room = m_place.size() - ClientSize();
    const QPoint before = m_place.topLeft();
    Place({fraction.x() * room.width(), fraction.y() * room.height()});
    if (m_place.topLeft() != before)
        Redraw();
}

QRectF ImageView::GetVisiblePart() const
{
    if (m_place.isEmpty())
        return {};
    const QRectF seen = QRectF(m_place & QRect({}, ClientSize())).translated(-m_place.topLeft());
    return {seen.x() / m_place.width(), seen.y() / m_place.height(), seen.width() / m_place.width(),
        seen.height() / m_place.height()};
}

QPointF ImageView::ToPicture(QPointF position) const
{
    return (position * devicePixelRatioF() - QPointF(m_place.topLeft())) / m_zoom;
}

// ---- What is decoded

void ImageView::SetColorManager(std::shared_ptr<CMultiMonitorColorManager> colours)
{
    m_colours = std::move(colours);
    Reload();
}

std::shared_ptr<CColorManager> ImageView::GetColorManager() const
{
    return m_colours ? m_colours->GetForWindow(*this) : nullptr;
}

void ImageView::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    // Another screen has other colours.
    if (const QWindow* const frame = window()->windowHandle())
        connect(frame, &QWindow::screenChanged, this, &ImageView::Reload, Qt::UniqueConnection);
}

void ImageView::SetUseRawPreview(bool on)
{
    if (on == m_useRawPreview)
        return;
    m_useRawPreview = on;
    Reload();
}

void ImageView::SetAnimating(bool on)
{
    m_animates = on;
}

void ImageView::SetNeedsAllPixels(bool on)
{
    m_needsAllPixels = on;
    OrderPixels();
}

void ImageView::resizeEvent(QResizeEvent* /*event*/)
{
    Refit();
    m_resized.start(m_hasOrdered ? SettledMs : 0, this); // once the window has its size
}

void ImageView::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_resized.timerId()) {
        m_resized.stop();
        OrderPixels();
    } else if (event->timerId() == m_refine.timerId()) {
        m_refine.stop();
        if (std::exchange(m_isHurried, false))
            Redraw();
    } else
        QWidget::timerEvent(event);
}

// ---- The mouse

void ImageView::StartPanning(QPointF position)
{
    m_lastMove = position;
    m_isPanning = IsScrollable();
}

Qt::CursorShape ImageView::GetPointer(QPointF /*position*/) const
{
    return m_isPanning ? Qt::ClosedHandCursor : IsScrollable() ? Qt::OpenHandCursor : Qt::ArrowCursor;
}

void ImageView::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return event->ignore();
    m_pressed = event->position();
    m_hasMoved = false;
    StartPanning(m_pressed);
    setCursor(GetPointer(m_pressed));
}

void ImageView::mouseMoveEvent(QMouseEvent* event)
{
    setCursor(GetPointer(event->position()));
    if (event->buttons() & Qt::LeftButton && !m_hasMoved) {
        if ((event->position() - m_pressed).manhattanLength() < QGuiApplication::styleHints()->startDragDistance())
            return;
        m_hasMoved = true;
    }
    if (!m_isPanning || !event->buttons())
        return event->ignore();
    const QPoint delta = ((event->position() - m_lastMove) * devicePixelRatioF()).toPoint();
    m_lastMove += QPointF(delta) / devicePixelRatioF();
    ScrollBy(-delta * m_panSpeed);
}

void ImageView::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return event->ignore();
    EndPanning();
    if (!m_hasMoved)
        Q_EMIT Clicked(event->position());
    setCursor(GetPointer(event->position()));
}

} // namespace orv
