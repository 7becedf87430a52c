#include "Products/Mirell/SlideShow/Engine/CSlidePage.h"

#include <QPainter>
#include <QRandomGenerator>

#include <numbers>

namespace {

size_t PlacesOf(SlideStyle style)
{
    return style == SlideStyle::TwoUp ? 2 : style == SlideStyle::FourUp || style == SlideStyle::Collage ? 4 : 1;
}

double Random(double least, double greatest)
{
    return least + (greatest - least) * QRandomGenerator::global()->generateDouble();
}

// A part of the screen as large as `scale`, anywhere in it.
QRectF RandomView(QSize screen, double scale)
{
    const double width = screen.width() * scale, height = screen.height() * scale;
    return {Random(0, screen.width() - width), Random(0, screen.height() - height), width, height};
}

// Of a page with two or four pictures.
QRectF CellOf(SlideStyle style, QSize screen, size_t place)
{
    const double gap = screen.width() * 0.008;
    const double columns = 2, rows = style == SlideStyle::FourUp ? 2 : 1;
    const double width = (screen.width() - gap * (columns + 1)) / columns;
    const double height = (screen.height() - gap * (rows + 1)) / rows;
    return {gap + double(place % 2) * (width + gap), gap + double(place / 2) * (height + gap), width, height};
}

} // namespace

CSlidePage::CSlidePage(SlideLook look, QSize size)
    : m_look(std::move(look))
    , m_size(size)
{
}

QSize CSlidePage::GetWantedPictureSize() const
{
    // What comes closer must stay sharp, and a panorama fills the height too.
    if (m_look.style == SlideStyle::PanAndZoom)
        return {m_size.width() * 4, int(m_size.height() * 1.4)};
    if (m_look.style == SlideStyle::TwoUp || m_look.style == SlideStyle::FourUp)
        return CellOf(m_look.style, m_size, 0).size().toSize();
    return m_look.style == SlideStyle::Collage ? m_size * 0.75 : m_size;
}

void CSlidePage::Add(const Slide& slide, double seconds)
{
    const size_t places = PlacesOf(m_look.style);
    if (slide.IsMedia() || HasMedia() || (m_look.style == SlideStyle::Collage && m_slides.size() == places))
        m_slides.clear();
    if (m_slides.size() < places) {
        m_latest = m_slides.size();
        m_slides.push_back(slide);
    } else {
        m_latest = (m_latest + 1) % places;
        m_slides[m_latest] = slide;
    }

    if (m_look.style == SlideStyle::PanAndZoom) {
        const double wide = Random(0.95, 1);
        m_startView = RandomView(m_size, wide);
        m_endView = RandomView(m_size, Random(std::clamp(wide - 0.04 * seconds, 0.6, 0.95), 0.95));
        if (Random(0, 1) < 0.5)
            std::swap(m_startView, m_endView);
    } else if (m_look.style == SlideStyle::Collage) {
        m_tilts.resize(m_slides.size());
        const double angle = Random(-0.3, 0.3), scale = Random(0.5, 0.75);
        m_tilts.back() = {angle + Random(-0.3, 0.3), angle, scale + Random(0, 0.25), scale};
    }
}

void CSlidePage::Draw(QPainter& painter, double moved, double arrived) const
{
    painter.fillRect(QRect({}, m_size), m_look.background);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    const SlideStyle style = GetStyle();
    for (size_t place = 0; place < m_slides.size(); ++place)
        if (m_slides[place].picture.isNull())
            DrawMediaName(painter);
        else if (style == SlideStyle::PanAndZoom)
            DrawMoving(painter, moved);
        else if (style == SlideStyle::Collage)
            DrawTilted(painter, place, place == m_latest ? arrived : 1);
        else
            DrawFitted(painter, m_slides[place].picture, PlaceOf(place));

    const bool isEachInItsPlace = style == SlideStyle::TwoUp || style == SlideStyle::FourUp;
    for (size_t place = 0; place < m_slides.size(); ++place)
        if (isEachInItsPlace || place == m_latest)
            DrawTexts(painter, m_slides[place], isEachInItsPlace ? PlaceOf(place) : QRectF({}, m_size));
}

void CSlidePage::DrawFitted(QPainter& painter, const QImage& picture, const QRectF& place) const
{
    QSizeF size = picture.size();
    const bool enlarges
        = HasMedia() ? m_look.enlargesFilms : m_look.enlargesPictures || m_look.style != SlideStyle::Single;
    if (enlarges || size.width() > place.width() || size.height() > place.height())
        size.scale(place.size(), Qt::KeepAspectRatio);
    QRectF target({}, size.toSize());
    target.moveCenter(place.center());
    target.moveTopLeft(target.topLeft().toPoint()); // whole pixels stay sharp
    painter.drawImage(target, picture);
}

void CSlidePage::DrawMediaName(QPainter& painter) const
{
    SlideText style;
    style.hasBox = false;
    style.colour = m_look.background.lightness() > 128 ? Qt::black : Qt::white;
    DrawSlideText(painter, style, m_slides[0].mediaName, Qt::AlignVCenter, QRectF({}, m_size), m_size.height());
}

void CSlidePage::DrawTexts(QPainter& painter, const Slide& slide, const QRectF& place) const
{
    QRectF below = place;
    below.setTop(DrawSlideText(painter, m_look.header, slide.header, Qt::AlignTop, place, m_size.height()).bottom());
    DrawSlideText(painter, m_look.topText, slide.topText, Qt::AlignTop, below, m_size.height());
    DrawSlideText(painter, m_look.footer, slide.footer, Qt::AlignBottom, place, m_size.height());
}

QRectF CSlidePage::PlaceOf(size_t place) const
{
    return GetStyle() == SlideStyle::Single ? QRectF({}, m_size) : CellOf(m_look.style, m_size, place);
}

void CSlidePage::DrawMoving(QPainter& painter, double moved) const
{
    const auto between = [moved](double start, double end) { return start + (end - start) * moved; };
    const QRectF view(between(m_startView.x(), m_endView.x()), between(m_startView.y(), m_endView.y()),
        between(m_startView.width(), m_endView.width()), between(m_startView.height(), m_endView.height()));
    const QImage& picture = m_slides[0].picture;
    QRectF target({}, QSizeF(picture.size()) * m_size.height() / picture.height());
    target.moveCenter(QRectF({}, m_size).center());
    painter.save();
    painter.scale(m_size.width() / view.width(), m_size.height() / view.height());
    painter.translate(-view.topLeft());
    painter.drawImage(target, picture);
    painter.restore();
}

// With a paper's white border, in its own quarter of the screen.
void CSlidePage::DrawTilted(QPainter& painter, size_t place, double arrived) const
{
    const Tilt& tilt = m_tilts[place];
    const double angle = tilt.startAngle + (tilt.endAngle - tilt.startAngle) * arrived;
    const double scale = tilt.startScale + (tilt.endScale - tilt.startScale) * arrived;
    QRectF target({}, QSizeF(m_slides[place].picture.size()).scaled(QSizeF(m_size) * scale, Qt::KeepAspectRatio));
    target.moveCenter({});
    const double border = m_size.width() * 0.0075;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(m_size.width() * (place % 2 ? 0.75 : 0.25), m_size.height() * (place / 2 ? 0.75 : 0.25));
    painter.rotate(angle * 180 / std::numbers::pi);
    painter.setPen(Qt::NoPen);
    painter.setBrush(m_look.background.lightness() > 250 ? Qt::black : Qt::white);
    painter.drawRect(target.adjusted(-border, -border, border, border));
    painter.drawImage(target, m_slides[place].picture);
    painter.restore();
}
