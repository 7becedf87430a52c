// CMirellFancySlider: a thin track with a knob, for values that people play with.
//
// The track is filled from its start, or from the middle when the range has negative values. A double click brings the
// default back.
#pragma once

#include "Common/ThemeLib/CValueControl.h"

#include <QColor>

// Where a value stands on the track, both as shares of the whole. In order, from {0, 0} to {1, 1}.
struct ResponseCurvePoint {
    double position, value;
};

// For values that are a colour, the track shows it.
enum class TrackGradient { None, GreenToMagenta, BlueToYellow, Red, Green, Blue, Grey, Hue, BlueToRed };

class CMirellFancySlider : public CValueControl {
    Q_OBJECT

public:
    explicit CMirellFancySlider(QWidget* parent = nullptr);

    void SetTrackGradient(TrackGradient gradient);
    void SetTrackColors(std::vector<QColor> colors); // evenly spaced

    // Gives small values more room. With negative values it tells the distance from the middle, on both sides.
    void SetResponseCurve(std::vector<ResponseCurvePoint> curve) { m_curve = std::move(curve); }

    QSize sizeHint() const override { return {140, 20}; }

protected:
    void PaintControl(QPainter& painter) override;
    [[nodiscard]] double ShareOf(double value) const override;
    [[nodiscard]] double ValueAt(double share) const override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    [[nodiscard]] bool IsBipolar() const { return Least() < 0 && Greatest() > 0; }
    [[nodiscard]] QRectF TrackRect() const;
    void FollowMouse(const QMouseEvent& event, Settled settled);

    std::vector<QColor> m_colors;
    std::vector<ResponseCurvePoint> m_curve;
};
