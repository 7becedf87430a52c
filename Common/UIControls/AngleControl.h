// AngleControl: a dial for a direction, in degrees from 0 (to the right) counter-clockwise up to 360, or clockwise.
//
// As a vector it has a distance too, such as that of a shadow. The arrow keys turn it; of a vector, Up and Down change
// the distance. Shift keeps the mouse to steps of 15 degrees.
#pragma once

#include "Common/ThemeLib/CValueControl.h"

class AngleControl : public CValueControl {
    Q_OBJECT

public:
    enum class Kind { Angle, Vector };
    explicit AngleControl(Kind kind = Kind::Angle, double stepDegrees = 1, QWidget* parent = nullptr);

    void CountClockwise() { m_sense = -1; }
    // Without news. Any angle will do: -90 is 270.
    void SetAngle(double degrees);
    [[nodiscard]] double GetAngle() const { return GetValue(); }
    void SetDistance(double distance); // 0 to 1, the rim
    [[nodiscard]] double GetDistance() const { return m_distance; }

    [[nodiscard]] QString GetValueText() const override;
    QSize sizeHint() const override { return m_kind == Kind::Angle ? QSize(48, 48) : QSize(72, 72); }

Q_SIGNALS:
    void DistanceChanging(double distance);
    void DistanceChanged(double distance);

protected:
    [[nodiscard]] double ValueAfter(double change) const override;
    void PaintControl(QPainter& painter) override;
    [[nodiscard]] QRectF FocusRect() const override { return {}; } // the rim shows it
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] double Radius() const { return std::max(1., std::min(width(), height()) / 2. - 1.5); }

    Kind m_kind;
    int m_sense = 1; // -1: the degrees grow clockwise
    double m_distance = .8;
    std::optional<double> m_distanceAtPress;
};
