// CSlidePage: what a slide show has on the screen: one picture, a moving one, or several that came one by one.
//
// Sizes are pixels of the screen.
#pragma once

#include "Products/Mirell/SlideShow/SlideText.h"

#include <QImage>

#include <vector>

class QPainter;

// In the order in which people choose from them.
enum class SlideStyle { Single, PanAndZoom, TwoUp, FourUp, Collage };

struct SlideLook {
    SlideStyle style = SlideStyle::Single;
    QColor background = Qt::black;
    bool enlarges = false; // small pictures too fill the screen
    SlideText header = {}, footer = {};

    friend bool operator==(const SlideLook&, const SlideLook&) = default;
};

struct Slide {
    QImage picture;
    QString header = {}, footer = {};
};

class CSlidePage {
public:
    CSlidePage(SlideLook look, QSize size);

    void Add(const Slide& slide); // takes its place; on a full page the oldest one goes, in a collage all do
    void ShowFrame(const QImage& frame) { m_slides[m_latest].picture = frame; } // of the film that came last
    void Draw(QPainter& painter, double moved, double arrived) const;           // both from 0 to 1

    [[nodiscard]] SlideStyle GetStyle() const { return m_look.style; }
    [[nodiscard]] QSize GetSize() const { return m_size; }
    // Larger than the place: what comes closer must stay sharp.
    [[nodiscard]] QSize GetWantedPictureSize() const;
    [[nodiscard]] bool HasRestarted() const { return m_look.style == SlideStyle::Collage && m_slides.size() == 1; }

private:
    void DrawMoving(QPainter& painter, double moved) const;
    void DrawTilted(QPainter& painter, size_t place, double arrived) const;
    [[nodiscard]] QRectF PlaceOf(size_t place) const;
    void DrawFitted(QPainter& painter, const QImage& picture, const QRectF& place) const;
    void DrawTexts(QPainter& painter, const Slide& slide, const QRectF& place) const;

    SlideLook m_look;
    QSize m_size;

    std::vector<Slide> m_slides; // by their places
    size_t m_latest = 0;

    QRectF m_startView, m_endView; // of the moving picture
    struct Tilt {
        double startAngle, endAngle, startScale, endScale; // radians, shares of the screen
    };
    std::vector<Tilt> m_tilts;
};
