// CMirellFancySlider: a thin track with a knob, for values that people play with.
//
// The track is filled from its start, or from 0 when the range has negative values. A panel uses it inside a
// CMirellSpinControlAndSlider, which adds caption and number.
#pragma once

#include "Common/ThemeLib/CValueControl.h"

#include <QColor>

// Where a value stands on the track, both as shares of the whole. In order, from {0, 0} to {1, 1}.
struct ResponseCurvePoint {
    double position, value;
};

// For values that are a colour, the track shows it.
enum class TrackGradient {
    None,
    GreenToMagenta,
    BlueToYellow,
    Red,
    Green,
    Blue,
    Grey,
    Hue,
    BlueToRed,
    CyanToRed,
    GreenBlueRedAcross, // these two lie across the track: the value concerns all their colours
    GreenBlueAcross,
    Checkered, // opacity
    Speckled,  // noise and grain
};

class CMirellFancySlider : public CValueControl {
    Q_OBJECT

public:
    explicit CMirellFancySlider(QWidget* parent = nullptr);

    void SetOrientation(Qt::Orientation orientation); // upright, the greatest value is at the top
    [[nodiscard]] bool IsVertical() const { return m_isVertical; }

    void SetTrackGradient(TrackGradient gradient);
    void SetTrackColors(std::vector<QColor> colors); // evenly spaced, from the least value on
    // The colours of one of the theme's "ThickSlider/ChannelVertical": "RedSat", "BlueHue", "LumShadow", "HueTall".
    void SetChannel(std::string key);

    // Both give small values more room. With negative values the curve tells the distance from the middle.
    void SetResponseCurve(std::vector<ResponseCurvePoint> curve);
    void SetLogarithmic();

    void SetHighlighted(bool isOn); // "this one", while the pointer is over its colour in the picture

    QSize sizeHint() const override;

protected:
    void PaintControl(QPainter& painter) override;
    [[nodiscard]] double ShareOf(double value) const override;
    [[nodiscard]] double ValueAt(double share) const override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    bool event(QEvent* event) override;

private:
    [[nodiscard]] bool IsBipolar() const { return Least() < 0 && Greatest() > 0; }
    // Places are those of a slider that lies; an upright one is turned.
    [[nodiscard]] QRectF TrackRect() const;
    [[nodiscard]] double AlongTrack(double value) const;
    [[nodiscard]] double AlongTrack(const QMouseEvent& event) const;
    void PaintTrack(QPainter& painter) const;

    TrackGradient m_gradient = TrackGradient::None;
    std::vector<QColor> m_colors;
    std::string m_channel;
    std::vector<ResponseCurvePoint> m_curve;
    std::optional<double> m_grip; // while dragging: how far beside its middle the knob was taken
    bool m_isLogarithmic = false;
    bool m_isVertical = false;
    bool m_isHighlighted = false;
};
