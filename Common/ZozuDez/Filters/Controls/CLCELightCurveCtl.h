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

    // Told while the mouse drags: the level where it began, and the pixels upwards since the last call.
    std::function<void(LightSide side, int level, double by)> dragged;
    std::function<void()> dragEnded;

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    std::array<LightCurve, 2> m_curves{};
    LevelCounts m_tones{};
    int m_marker = -1;
    QPointF m_pressedAt;
    double m_lastY = 0;
};

} // namespace orv
