// CLCELightCurveCtl: shows the two curves of the light equaliser over the picture's tones: brightening upwards,
// darkening downwards, the shadows at the left.
#pragma once

#include "Common/PImage/Filters/Tone/CLevelClipping.h"

#include <QWidget>

namespace orv {

class CLCELightCurveCtl : public QWidget {
public:
    CLCELightCurveCtl();

    void SetCurves(const LightCurve& brightening, const LightCurve& darkening, const LevelCounts& tones);
    void SetMarker(int level); // below 0: none

    // Told while the mouse drags or its wheel turns: the level where it began, and the pixels upwards since the last
    // call. The right button and Shift mean the lower half, wherever they are used.
    std::function<void(LightSide side, int level, double by)> dragged;
    std::function<void()> dragEnded;
    std::function<void(LightSide side, int level)> doubleClicked;

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    [[nodiscard]] LightSide SideAt(double y, Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers) const;
    [[nodiscard]] int LevelAt(double x) const { return std::clamp(int(x * 255 / width()), 0, 255); }

    std::array<LightCurve, 2> m_curves{};
    LevelCounts m_tones{};
    int m_marker = -1;
    QPointF m_pressedAt;
    double m_lastY = 0;
};

} // namespace orv
