// How an ImageView gets its pixels onto the screen: through one kept picture, of which only what is stale is drawn.
#include "Common/PImage/Pixels/PictureDraw.h"
#include "Common/PImage/Pixels/Sharpen.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/RImage/View/ViewGeometry.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Threads/Parallel.h"

#include <QElapsedTimer>
#include <QEvent>
#include <QPainter>

#include <cstring>

namespace orv {

namespace {

constexpr double SquaresFrom = 3; // above this zoom people look at single pixels
constexpr int FrameMs = 12;       // what drawing may take, for a smooth zoom

void DrawPixels(const ViewPage& page, const ViewTones& tones, const QRect& place, Enlarging enlarging, QImage& target,
    const QRect& area)
{
    if (!page.HasPixels())
        return;
    const QRect part = PlaceOfPart(page.decoded, page.dib->GetSize(), place) & area;
    DrawPicture(*page.dib, place, target, part, enlarging);
    if ((!page.colours && tones.IsNeutral()) || part.isEmpty())
        return;
    uint8_t* pixels = target.bits();
    const auto stride = size_t(target.bytesPerLine());
    (void)ParallelRows(part.height(), 32, [&](int first, int end) {
        for (int y = part.top() + first; y < part.top() + end; ++y) {
            uint8_t* const row = pixels + size_t(y) * stride + size_t(part.left()) * 4;
            tones.Apply(row, part.width());
            if (page.colours)
                page.colours->Apply(row, part.width());
        }
    });
}

} // namespace

void ImageView::SetBackground(const QColor& colour)
{
    m_background = colour;
    Redraw();
}

void ImageView::SetBackgroundImage(const QImage& tile)
{
    m_backgroundTile = tile;
    Redraw();
}

void ImageView::SetGamma(double gamma)
{
    m_tones.SetGamma(gamma);
    Redraw();
}

void ImageView::SetExposureWarning(bool on, const ExposureLimits& limits)
{
    m_tones.SetExposureLimits(limits);
    m_tones.SetExposureWarning(on);
    Redraw();
}

void ImageView::SetEnlarging(Enlarging enlarging)
{
    m_enlarging = enlarging;
    Redraw();
}

void ImageView::SetSharpening(bool on)
{
    m_sharpens = on;
    Redraw();
}

void ImageView::SetDithering(bool on)
{
    m_dithers = on;
    update();
}

void ImageView::SetLens(LensKind kind)
{
    if (kind == m_lens.GetKind())
        return;
    m_lens.SetKind(kind);
    if (m_page.isComplete && m_page.HasPixels())
        m_lens.Start(m_page);
    else {
        m_lens.Begin(m_substitute);
        m_lens.Grow(m_page);
    }
    Redraw();
}

void ImageView::changeEvent(QEvent* event)
{
    QWidget::changeEvent(event);
    if (event->type() == QEvent::PaletteChange)
        Redraw(); // another theme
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

Enlarging ImageView::ChooseEnlarging() const
{
    if (m_isHurried || IsGliding())
        return Enlarging::Quick;
    return m_enlarging.value_or(m_zoom > SquaresFrom ? Enlarging::Squares : Enlarging::Smooth);
}

void ImageView::DrawPages(const QRect& place, Enlarging enlarging, QImage& target, const QRect& area) const
{
    // A substitute's pixels aren't the picture's: nobody wants to see them.
    const Enlarging blended = enlarging == Enlarging::Squares ? Enlarging::Smooth : enlarging;
    if (const ViewPage& seen = m_lens.GetResult(); seen.HasPixels()) {
        const bool isWhole = m_page.isComplete && m_page.dib && m_page.dib->GetSize() == seen.dib->GetSize();
        return DrawPixels(seen, m_tones, place, isWhole ? enlarging : blended, target, area);
    }
    if (!m_page.isComplete || !m_page.HasPixels())
        DrawPixels(m_substitute, m_tones, place, blended, target, area);
    if (m_page.isComplete || m_lens.GetKind() == LensKind::None) // its first rows come with the quick effect
        DrawPixels(m_page, m_tones, place, enlarging, target, area);
}

void ImageView::Draw(const QRect& area)
{
    const QRect place = IsGliding() ? m_glide.currentValue().toRect() : m_place;
    const ViewPage& seen = HasLensResult() ? m_lens.GetResult() : m_page;
    const bool coversAll
        = (HasLensResult() || seen.isComplete) && seen.HasPixels() && seen.decoded == seen.dib->GetRect();
    QPainter painter(&m_drawing);
    painter.setBrushOrigin(m_place.topLeft()); // it scrolls with the picture
    for (const QRect& part : coversAll ? QRegion(area) - place : QRegion(area)) {
        painter.fillRect(part, m_background.isValid() ? m_background : ThemeColor("Modes/View/Background"));
        if (!m_backgroundTile.isNull())
            painter.fillRect(part, m_backgroundTile);
    }
    painter.end();
    const Enlarging enlarging = ChooseEnlarging();
    DrawPages(place, enlarging, m_drawing, area);
    if (m_sharpens && !HasLensResult() && enlarging != Enlarging::Quick && m_zoom < 1 && coversAll
        && !m_tones.HasExposureWarning())
        SharpenReduced(m_drawing, area & m_place);
}

QImage ImageView::DrawPart(QPointF picturePoint, double zoom, QSize size, Enlarging enlarging) const
{
    QImage part(size, QImage::Format_RGB32);
    part.fill(m_background.isValid() ? m_background : ThemeColor("Modes/View/Background"));
    if (m_page.nativeSize.isEmpty())
        return part;
    zoom = std::clamp(zoom, MinZoom, MaxZoom);
    const QRect place = PlaceIn(
        size, Scaled(m_page.nativeSize, zoom), picturePoint * zoom - QPointF(size.width(), size.height()) / 2);
    DrawPages(place, enlarging, part, part.rect());
    return part;
}

// In the memory of pixel buffers: the first touch of a screenful in small pages takes longer than drawing it.
static QImage MakeDrawing(QSize size)
{
    uint8_t* const pixels
        = size.isEmpty() ? nullptr : CDIB::AllocatePixels(size_t(size.width()) * size_t(size.height()) * 4);
    if (!pixels)
        return {};
    const auto release = [](void* memory) { CDIB::FreePixels(static_cast<uint8_t*>(memory)); };
    return {pixels, size.width(), size.height(), QImage::Format_RGB32, release, pixels};
}

void ImageView::paintEvent(QPaintEvent* /*event*/)
{
    const QSize client = ClientSize();
    if (m_drawing.size() != client) {
        m_drawing = MakeDrawing(client);
        m_stale = m_drawing.rect();
    }
    const bool isWhole = m_stale.boundingRect().contains(m_drawing.rect());
    QElapsedTimer clock;
    clock.start();
    for (const QRect& area : std::exchange(m_stale, {}))
        Draw(area & m_drawing.rect());
    if (isWhole && ChooseEnlarging() != Enlarging::Quick)
        m_isDrawingSlow = clock.elapsed() > FrameMs;
    m_drawing.setDevicePixelRatio(devicePixelRatioF());
    QPainter(this).drawImage(0, 0, m_dithers ? DitherFor(*screen(), m_drawing) : m_drawing);
    m_drawing.setDevicePixelRatio(1);
}

} // namespace orv
