// CSlidePage: what a slide show has on the screen: one picture, a moving one, or several that came one by one.
//
// Sizes are pixels of the screen.
#pragma once

#include <QColor>
#include <QImage>

#include <vector>

class QPainter;

// In the order in which people choose from them.
enum class SlideStyle { Single, PanAndZoom, TwoUp, FourUp, Collage };

class CSlidePage {
public:
    CSlidePage(SlideStyle style, QSize size, const QColor& background, bool enlarges);

    void Add(const QImage& picture); // takes its place; on a full page the oldest one goes, in a collage all do
    void Draw(QPainter& painter, double moved, double arrived) const; // both from 0 to 1

    [[nodiscard]] SlideStyle GetStyle() const { return m_style; }
    [[nodiscard]] QSize GetSize() const { return m_size; }
    // Larger than the place: what comes closer must stay sharp.
    [[nodiscard]] QSize GetWantedPictureSize() const;
    [[nodiscard]] bool HasRestarted() const { return m_style == SlideStyle::Collage && m_pictures.size() == 1; }

private:
    void DrawMoving(QPainter& painter, double moved) const;
    void DrawTilted(QPainter& painter, size_t place, double arrived) const;
    [[nodiscard]] QRectF PlaceOf(size_t place) const;
    void DrawFitted(QPainter& painter, const QImage& picture, const QRectF& place) const;

    SlideStyle m_style;
    QSize m_size;
    QColor m_background;
    bool m_enlarges;

    std::vector<QImage> m_pictures; // by their places
    size_t m_latest = 0;

    QRectF m_startView, m_endView; // of the moving picture
    struct Tilt {
        double startAngle, endAngle, startScale, endScale; // radians, shares of the screen
    };
    std::vector<Tilt> m_tilts;
};
