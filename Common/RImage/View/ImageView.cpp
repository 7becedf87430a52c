#include "Common/RImage/View/ImageView.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Pixels/PictureDraw.h"
#include "Common/PImage/Pixels/Sharpen.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Threads/Parallel.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QStyleHints>
#include <QWindow>

#include <cmath>
#include <cstring>

namespace orv {

namespace {

constexpr double MinZoom = 0.01, MaxZoom = 100;
constexpr double SquaresFrom = 3;               // above this zoom people look at single pixels
constexpr int64_t MaxShownPixels = 400'000'000; // of larger pictures a reduced one serves
constexpr double MaxDrawnPixels = 50'000'000;   // of a drawing
constexpr int SettledMs = 120;
constexpr int FrameMs = 12; // what drawing may take, for a smooth zoom

QSize Scaled(QSize size, double by)
{
    return {std::max(int(std::lround(size.width() * by)), 1), std::max(int(std::lround(size.height() * by)), 1)};
}

// `scroll`: the point of the zoomed picture that stands at the view's corner, as far as there is room to scroll.
QRect PlaceIn(QSize view, QSize picture, QPointF scroll)
{
    const auto axis = [](int room, int length, double at) {
        return length <= room ? (room - length) / 2 : -std::clamp(int(std::lround(at)), 0, length - room);
    };
    return {
        {axis(view.width(), picture.width(), scroll.x()), axis(view.height(), picture.height(), scroll.y())}, picture};
}

void DrawPixels(const ViewPage& page, const QRect& place, Enlarging enlarging, QImage& target, const QRect& area)
{
    if (!page.HasPixels())
        return;
    // The part that is decoded, a pixel less where more is coming: its last row would blend into nothing.
    const double across = double(place.width()) / page.dib->GetWidth(),
                 down = double(place.height()) / page.dib->GetHeight();
    QRect ready = place;
    if (page.decoded != page.dib->GetRect())
        ready = QRectF(place.left() + page.decoded.left() * across, place.top() + page.decoded.top() * down,
            page.decoded.width() * across, page.decoded.height() * down)
                    .toRect();
    const QRect part = ready & area;
    DrawPicture(*page.dib, place, target, part, enlarging);
    if (!page.colours || part.isEmpty())
        return;
    uint8_t* pixels = target.bits();
    const auto stride = size_t(target.bytesPerLine());
    (void)ParallelRows(part.height(), 32, [&](int first, int end) {
        for (int y = part.top() + first; y < part.top() + end; ++y)
            page.colours->Apply(pixels + size_t(y) * stride + size_t(part.left()) * 4, part.width());
    });
}

} // namespace

ImageView::ImageView(QWidget* parent)
    : QWidget(parent)
    , m_loader(std::make_unique<CPageLoader>(m_port, [this](const ViewPage& page) { TakePage(page); }))
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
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

// ---- The picture

void ImageView::SetImage(std::shared_ptr<Image> image, const ViewPage& known)
{
    m_loader->Stop();
    m_image = std::move(image);
    if (m_early.image != m_image)
        m_early = {};
    m_hasOrdered = false;
    m_page = known.isSubstitute ? ViewPage() : known;
    m_substitute = known.isSubstitute ? known : ViewPage();
    m_page.nativeSize = known.nativeSize;
    if (m_image) {
        Refit();
        OrderPixels();
    }
    Redraw();
    Q_EMIT PageChanged();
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

void ImageView::Reload()
{
    if (!m_image)
        return;
    m_loader->Stop();
    m_image = OpenImageShared(m_image->GetSourceName());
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
    QSize box = native.isEmpty() ? ClientSize() : Scaled(native, std::min(m_zoom, most));
    // Fitted, the picture has exactly the pixels of the screen. Zoomed in, all of them: the next step needs them too.
    const bool isFitted = m_place.width() <= ClientSize().width() && m_place.height() <= ClientSize().height();
    if (!native.isEmpty() && (!isFitted || m_needsAllPixels) && !m_page.isDrawing
        && int64_t(native.width()) * native.height() <= MaxShownPixels)
        box = native;
    const bool serves = m_page.isComplete && (!m_page.dib || m_page.dib->GetWidth() + 1 >= box.width());
    const bool isOnItsWay = m_hasOrdered && m_ordered.width() >= box.width() && m_ordered.height() >= box.height();
    if (isOnItsWay || (serves && !(m_page.isAnimated && !m_hasOrdered)))
        return;

    m_hasOrdered = true;
    if (m_early.loader) {
        m_ordered = m_early.box.isEmpty() ? QSize(INT_MAX, INT_MAX) : m_early.box;
        m_loader = std::exchange(m_early, {}).loader;
        m_loader->HandOver(
            m_port, [this](const ViewPage& page) { TakePage(page); }, GetColorManager());
        return;
    }
    if (m_page.HasPixels())
        m_substitute = m_page; // until there are more
    m_page.isComplete = false;
    m_ordered = box;
    m_loader->Load(
        {m_image, m_page.page, box == native ? QSize() : box, m_useRawPreview, m_animates, GetColorManager()});
}

void ImageView::TakePage(const ViewPage& page)
{
    const QSize before = m_page.nativeSize;
    // What stands there has other proportions: it stays until there are pixels to replace it.
    if (!page.HasPixels() && !page.isComplete && m_substitute.HasPixels() && !m_substitute.isSubstitute
        && page.nativeSize != before)
        return;
    m_page = page;
    if (page.dib && page.dib->GetPixelFormat() != FormatBGR24 && page.dib->GetPixelFormat() != FormatGray8)
        m_page.dib = IP_ConvertPixelFormat(page.dib, FormatBGR24);
    if (page.isComplete && page.HasPixels())
        m_substitute = {};
    if (page.nativeSize != before && !page.nativeSize.isEmpty()) {
        Refit();
        m_resized.start(0, this); // perhaps its true size asks for other pixels
    }
    if (page.HasPixels() || page.isComplete)
        Redraw();
    Q_EMIT PageChanged();
}

// ---- Zoom and place

double ImageView::ComputeFitZoom(QSize native) const
{
    const QSize client = ClientSize();
    if (client.isEmpty() || native.isEmpty() || m_zoomMode == ZoomMode::ActualSize)
        return 1;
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
    return native.isEmpty() ? ClientSize() : Scaled(native, std::min(ComputeFitZoom(native), 1.0));
}

void ImageView::SetZoomMode(ZoomMode mode)
{
    m_zoomMode = mode;
    Refit();
    OrderPixels();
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
    const QPointF kept = GetScrollFraction();
    if (m_zoomMode != ZoomMode::Locked)
        m_zoom = ComputeFitZoom(m_page.nativeSize);
    Place({});
    SetScrollFraction(kept);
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
    Place(point * m_zoom - at);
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
    Place(QRectF(part).center() * m_zoom - QPointF(client.width(), client.height()) / 2);
    OrderPixels();
    Redraw();
}

void ImageView::Place(QPointF scroll)
{
    m_place = PlaceIn(ClientSize(), m_page.nativeSize.isEmpty() ? QSize() : Scaled(m_page.nativeSize, m_zoom), scroll);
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

// ---- Display

void ImageView::SetBackground(const QColor& colour)
{
    m_background = colour;
    Redraw();
}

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

void ImageView::changeEvent(QEvent* event)
{
    QWidget::changeEvent(event);
    if (event->type() == QEvent::PaletteChange)
        Redraw(); // another theme
}

void ImageView::SetSharpening(bool on)
{
    m_sharpens = on;
    Redraw();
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

void ImageView::Redraw(const QRect& area)
{
    m_stale += area.isNull() ? QRect({}, ClientSize()) : area;
    update();
}

// Keeps what stands on the screen and draws only the strips that come into sight.
void ImageView::MoveDrawing(QPoint delta)
{
    if (delta.isNull())
        return;
    const QRect all = m_drawing.rect();
    const QRect kept = all & all.translated(delta);
    if (kept.isEmpty() || !m_stale.isEmpty())
        return Redraw();
    const size_t stride = size_t(m_drawing.bytesPerLine()), bytes = size_t(kept.width()) * 4;
    uint8_t* pixels = m_drawing.bits();
    for (int i = 0; i < kept.height(); ++i) {
        const int y = delta.y() > 0 ? kept.bottom() - i : kept.top() + i;
        std::memmove(pixels + size_t(y) * stride + size_t(kept.left()) * 4,
            pixels + size_t(y - delta.y()) * stride + size_t(kept.left() - delta.x()) * 4, bytes);
    }
    m_stale = QRegion(all) - kept;
    update();
}

void ImageView::Draw(const QRect& area)
{
    QPainter painter(&m_drawing);
    painter.fillRect(area, m_background.isValid() ? m_background : Look::Canvas());
    painter.end();
    const Enlarging enlarging = m_isHurried ? Enlarging::Quick
        : m_zoom > SquaresFrom              ? Enlarging::Squares
                                            : Enlarging::Smooth;
    if (!m_page.isComplete || !m_page.HasPixels())
        DrawPixels(m_substitute, m_place, enlarging, m_drawing, area);
    DrawPixels(m_page, m_place, enlarging, m_drawing, area);
    if (m_sharpens && !m_isHurried && m_zoom < 1 && m_page.isComplete && m_page.HasPixels())
        SharpenReduced(m_drawing, area & m_place);
}

QImage ImageView::DrawPart(QPointF picturePoint, double zoom, QSize size, Enlarging enlarging) const
{
    QImage part(size, QImage::Format_RGB32);
    part.fill(m_background.isValid() ? m_background : Look::Canvas());
    if (m_page.nativeSize.isEmpty())
        return part;
    zoom = std::clamp(zoom, MinZoom, MaxZoom);
    const QRect place = PlaceIn(
        size, Scaled(m_page.nativeSize, zoom), picturePoint * zoom - QPointF(size.width(), size.height()) / 2);
    if (!m_page.isComplete || !m_page.HasPixels())
        DrawPixels(m_substitute, place, enlarging, part, part.rect());
    DrawPixels(m_page, place, enlarging, part, part.rect());
    return part;
}

void ImageView::SetNeedsAllPixels(bool on)
{
    m_needsAllPixels = on;
    OrderPixels();
}

void ImageView::paintEvent(QPaintEvent* /*event*/)
{
    const QSize client = ClientSize();
    if (m_drawing.size() != client) {
        m_drawing = QImage(client, QImage::Format_RGB32);
        m_stale = m_drawing.rect();
    }
    const bool isWhole = m_stale.boundingRect().contains(m_drawing.rect());
    QElapsedTimer clock;
    clock.start();
    for (const QRect& area : std::exchange(m_stale, {}))
        Draw(area & m_drawing.rect());
    if (isWhole && !m_isHurried)
        m_isDrawingSlow = clock.elapsed() > FrameMs;
    m_drawing.setDevicePixelRatio(devicePixelRatioF());
    QPainter(this).drawImage(0, 0, m_drawing);
    m_drawing.setDevicePixelRatio(1);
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

void ImageView::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return event->ignore();
    m_pressed = m_lastMove = event->position();
    m_isPanning = IsScrollable();
    m_hasMoved = false;
    if (m_isPanning)
        setCursor(Qt::ClosedHandCursor);
}

void ImageView::mouseMoveEvent(QMouseEvent* event)
{
    if (!(event->buttons() & Qt::LeftButton)) {
        setCursor(IsScrollable() ? Qt::OpenHandCursor : Qt::ArrowCursor);
        return event->ignore();
    }
    const QPointF moved = event->position() - m_lastMove;
    if (!m_hasMoved
        && (event->position() - m_pressed).manhattanLength() < QGuiApplication::styleHints()->startDragDistance())
        return;
    m_hasMoved = true;
    if (!m_isPanning)
        return event->ignore();
    const QPoint delta = (moved * devicePixelRatioF()).toPoint();
    m_lastMove += QPointF(delta) / devicePixelRatioF();
    ScrollBy(-delta);
}

void ImageView::mouseReleaseEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton)
        return event->ignore();
    m_isPanning = false;
    setCursor(IsScrollable() ? Qt::OpenHandCursor : Qt::ArrowCursor);
    if (!m_hasMoved)
        Q_EMIT Clicked(event->position());
}

} // namespace orv
