// CSlidePage: what a slide show has on the screen: one picture, a moving one, or several that came one by one.
//
// Sizes are pixels of the screen.
#pragma once

#include "Products/Mirell/SlideShow/Engine/CD3DSlideShowItem.h"
#include "Products/Mirell/SlideShow/Engine/SlideShowSettings.h"

#include <QImage>

#include <vector>

class QPainter;

class CSlidePage {
public:
    CSlidePage(SlideLook look, QSize size);

    // It takes its place; on a full page the oldest one goes, in a collage all do. A film has the screen to itself.
    // `seconds`: how long it will be seen; a picture that moves goes the further the longer it has.
    void Add(const Slide& slide, double seconds);
    void ShowFrame(const QImage& frame) { m_slides[m_latest].picture = frame; } // of the film that came last
    void Draw(QPainter& painter, double moved, double arrived) const;           // both from 0 to 1

    [[nodiscard]] SlideStyle GetStyle() const { return HasMedia() ? SlideStyle::Single : m_look.style; }
    [[nodiscard]] int GetShownCount() const { return int(m_slides.size()); }
    [[nodiscard]] QSize GetSize() const { return m_size; }
    [[nodiscard]] QSize GetWantedPictureSize() const;
    [[nodiscard]] bool HasRestarted() const { return GetStyle() == SlideStyle::Collage && m_slides.size() == 1; }

private:
    [[nodiscard]] bool HasMedia() const { return !m_slides.empty() && m_slides[0].IsMedia(); }
    void DrawMediaName(QPainter& painter) const;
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
