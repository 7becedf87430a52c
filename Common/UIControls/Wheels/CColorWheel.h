// CColorWheel: chooses a range of colours, as a sector of the disc: from one hue to another, and from one saturation
// to another.
//
// Its four edges and its middle can be dragged; a right click brings the default back. With the keyboard, Page Up and
// Page Down choose what the arrows move, and Delete resets.
#pragma once

#include "Common/UIControls/Wheels/CHueDisc.h"

struct WheelRange {
    double start = 0.9203820, end = 1.0796170; // shares of a turn; the end lies up to one turn behind the start
    double inner = 0, outer = 1;

    [[nodiscard]] double Middle() const { return (start + end) / 2; }
    bool operator==(const WheelRange&) const = default;
};

class CColorWheel : public CHueDisc {
    Q_OBJECT

public:
    explicit CColorWheel(QWidget* parent = nullptr);

    // Without news.
    void SetRange(const WheelRange& range);
    void SetFeather(double feather); // 0 to 1: how soft the edges look
    [[nodiscard]] const WheelRange& GetRange() const { return m_range; }

    // In the person's name: for a colour picked in the picture, and the button "all other hues".
    void SetHueCentre(double hue);
    void InvertHueRange();

    [[nodiscard]] bool IsDragging() const { return m_dragged != Part::None; }
    [[nodiscard]] QString GetValueText() const override;
    QSize sizeHint() const override { return {220, 220}; }

Q_SIGNALS:
    void RangeChanged();
    void EditEnded(); // after a drag, a key or one of the two above

protected:
    void PaintControl(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    enum class Part { None, Middle, Start, End, Inner, Outer };
    [[nodiscard]] Part PartAt(QPointF place) const;
    [[nodiscard]] Polar KnobOf(Part part) const;
    [[nodiscard]] WheelRange Moved(Part part, Polar to) const;
    [[nodiscard]] QPainterPath Sector(double hueMargin, double distanceMargin) const;
    void Change(const WheelRange& range);
    void Edit(const WheelRange& range);

    WheelRange m_range;
    double m_feather = .2;
    Part m_chosen = Part::Middle, m_dragged = Part::None, m_hot = Part::None;
};
