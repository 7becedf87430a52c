// CHueDisc: base of the wheels. Hues run clockwise from red at the right, in shares of a turn; the rim is pure colour.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"
#include "Common/UIControls/Wheels/CGlidingMarker.h"

class CHueDisc : public CThemedControl {
    Q_OBJECT

public:
    void SetMarker(std::optional<double> hue) { m_marker.MoveTo(hue); } // of the colour under the pointer

    [[nodiscard]] static QColor ColorOf(double hue);

protected:
    CHueDisc(QMarginsF room, QWidget* parent); // around the disc

    struct Polar {
        double hue;      // 0 to 1
        double distance; // 1 on the rim
    };
    [[nodiscard]] QPointF Center() const;
    [[nodiscard]] double Radius() const;
    [[nodiscard]] Polar ToPolar(QPointF place) const;
    [[nodiscard]] QPointF ToPlace(Polar polar) const;
    [[nodiscard]] static double Wrapped(double hue);

    [[nodiscard]] QBrush Hues() const;
    void PaintDisc(QPainter& painter, double opacity) const;
    void PaintMarker(QPainter& painter) const;
    void PaintKnob(QPainter& painter, QPointF place, bool isActive, const QColor& fill = {}) const;
    [[nodiscard]] bool HasMarker() const { return m_marker.Place().has_value(); }

    [[nodiscard]] QRectF FocusRect() const override { return {}; } // the chosen knob shows it

private:
    QMarginsF m_room;
    CGlidingMarker m_marker{this, CGlidingMarker::Way::Round};
};
