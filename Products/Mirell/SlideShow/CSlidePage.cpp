#include "Products/Mirell/SlideShow/CSlidePage.h"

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

} // namespace

CSlidePage::CSlidePage(SlideStyle style, QSize size, const QColor& background, bool enlarges)
    : m_style(style)
    , m_size(size)
    , m_background(background)
    , m_enlarges(enlarges)
{
}

QSize CSlidePage::GetWantedPictureSize() const
{
    return m_style == SlideStyle::PanAndZoom ? m_size * 1.4 : m_size;
}

void CSlidePage::Add(const QImage& picture)
{
    const size_t places = PlacesOf(m_style);
    if (m_style == SlideStyle::Collage && m_pictures.size() == places)
        m_pictures.clear();
    if (m_pictures.size() < places) {
        m_latest = m_pictures.size();
        m_pictures.push_back(picture);
    } else {
        m_latest = (m_latest + 1) % places;
        m_pictures[m_latest] = picture;
    }

    if (m_style == SlideStyle::PanAndZoom) {
        const double wide = Random(0.95, 1);
        m_startView = RandomView(m_size, wide);
        m_endView = RandomView(m_size, Random(0.7, 0.9));
        if (Random(0, 1) < 0.5)
            std::swap(m_startView, m_endView);
    } else if (m_style == SlideStyle::Collage) {
        m_tilts.resize(m_pictures.size());
        const double angle = Random(-0.3, 0.3), scale = Random(0.5, 0.75);
        m_tilts.back() = {angle + Random(-0.3, 0.3), angle, scale + Random(0, 0.25), scale};
    }
}

void CSlidePage::Draw(QPainter& painter, double moved, double arrived) const
{
    painter.fillRect(QRect({}, m_size), m_background);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    if (m_style == SlideStyle::PanAndZoom && !m_pictures.empty())
        return DrawMoving(painter, moved);
    for (size_t place = 0; place < m_pictures.size(); ++place)
        if (m_style == SlideStyle::Collage)
            DrawTilted(painter, place, place == m_latest ? arrived : 1);
        else
            DrawFitted(painter, m_pictures[place], PlaceOf(place));
}

void CSlidePage::DrawFitted(QPainter& painter, const QImage& picture, const QRectF& place) const
{
    QSizeF size = picture.size();
    if (m_enlarges || size.width() > place.width() || size.height() > place.height())
        size.scale(place.size(), Qt::KeepAspectRatio);
    QRectF target({}, size.toSize());
    target.moveCenter(place.center());
    target.moveTopLeft(target.topLeft().toPoint()); // whole pixels stay sharp
    painter.drawImage(target, picture);
}

QRectF CSlidePage::PlaceOf(size_t place) const
{
    if (m_style == SlideStyle::Single)
        return QRectF({}, m_size);
    const double gap = m_size.width() * 0.008;
    const double columns = 2, rows = m_style == SlideStyle::FourUp ? 2 : 1;
    const double width = (m_size.width() - gap * (columns + 1)) / columns;
    const double height = (m_size.height() - gap * (rows + 1)) / rows;
    return {gap + double(place % 2) * (width + gap), gap + double(place / 2) * (height + gap), width, height};
}

void CSlidePage::DrawMoving(QPainter& painter, double moved) const
{
    const auto between = [moved](double start, double end) { return start + (end - start) * moved; };
    const QRectF view(between(m_startView.x(), m_endView.x()), between(m_startView.y(), m_endView.y()),
        between(m_startView.width(), m_endView.width()), between(m_startView.height(), m_endView.height()));
    const QImage& picture = m_pictures[0];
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
    QRectF target({}, QSizeF(m_pictures[place].size()).scaled(QSizeF(m_size) * scale, Qt::KeepAspectRatio));
    target.moveCenter({});
    const double border = m_size.width() * 0.0075;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(m_size.width() * (place % 2 ? 0.75 : 0.25), m_size.height() * (place / 2 ? 0.75 : 0.25));
    painter.rotate(angle * 180 / std::numbers::pi);
    painter.setPen(Qt::NoPen);
    painter.setBrush(m_background.lightness() > 250 ? Qt::black : Qt::white);
    painter.drawRect(target.adjusted(-border, -border, border, border));
    painter.drawImage(target, m_pictures[place]);
    painter.restore();
}
