// CToneWheel: one tint. The point on the disc is its hue and strength; the arc on the left sets the strength alone,
// the arc on the right the brightness.
//
// A right click resets what it hits. Left and Right turn the hue, Up and Down change the strength, Page Up and
// Page Down the brightness; Delete resets all.
#pragma once

#include "Common/UIControls/Wheels/CHueDisc.h"

struct WheelTone {
    double hue = 0;         // a share of a turn
    double strength = 0;    // 0 to 1
    double brightness = .5; // 0 to 1

    [[nodiscard]] bool IsNeutral() const { return strength == 0 && brightness == .5; }
    bool operator==(const WheelTone&) const = default;
};

class CToneWheel : public CHueDisc {
    Q_OBJECT

public:
    explicit CToneWheel(const QString& caption, QWidget* parent = nullptr);

    void SetTone(const WheelTone& tone); // without news
    [[nodiscard]] const WheelTone& GetTone() const { return m_tone; }
    void SetHue(double hue); // in the person's name, for a picked colour: without strength it gets half

    [[nodiscard]] QString GetPartCaption() const; // what was changed last, for the history; empty: several things

    [[nodiscard]] QString GetValueText() const override;
    QSize sizeHint() const override { return {200, 164}; }

Q_SIGNALS:
    void ToneChanged();
    void EditEnded();

protected:
    void PaintControl(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    enum class Part { None, Disc, Hue, Strength, Brightness };
    [[nodiscard]] Part PartAt(QPointF place) const;
    [[nodiscard]] QPointF OnArc(Part arc, double share) const;
    void PaintArc(QPainter& painter, Part arc, const QColor& low, const QColor& high) const;
    void Change(Part part, const WheelTone& tone);
    void Edit(Part part, const WheelTone& tone);

    WheelTone m_tone;
    Part m_dragged = Part::None, m_hot = Part::None, m_changed = Part::None;
};
