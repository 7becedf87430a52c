// CBrightnessSelector: chooses a range of brightness with soft ends. The lower handles say where it begins and ends,
// the upper ones where it has its full strength; an upper one takes its lower one along.
//
// With the keyboard, Page Up and Page Down choose a handle and the arrows move it.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"
#include "Common/UIControls/Wheels/CGlidingMarker.h"

class CBrightnessSelector : public CThemedControl {
    Q_OBJECT

public:
    using Range = std::array<int, 4>; // 0 to 255, in order: begins, is full, is still full, ends
    static constexpr Range DefaultRange{0, 63, 191, 255};

    explicit CBrightnessSelector(QWidget* parent = nullptr);

    // Without news.
    void SetRange(const Range& range);
    void SetInverted(bool isInverted); // everything but the range
    void SetMarker(int brightness);    // of the colour under the pointer; outside 0 to 255: none
    [[nodiscard]] const Range& GetRange() const { return m_range; }
    [[nodiscard]] bool IsDragging() const { return m_grip.has_value(); }

    // How much each brightness belongs to it. A spread makes the ends softer.
    [[nodiscard]] std::array<uint8_t, 256> GetWeights(int spread = 0) const;

    [[nodiscard]] QString GetValueText() const override;
    QSize sizeHint() const override;

Q_SIGNALS:
    void RangeChanged();
    void EditEnded();

protected:
    void PaintControl(QPainter& painter) override;
    [[nodiscard]] QRectF FocusRect() const override { return {}; } // the chosen handle shows it
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] QRectF Strip() const;
    [[nodiscard]] double PlaceOf(double brightness) const;
    [[nodiscard]] QRectF HandleRect(size_t handle) const;
    [[nodiscard]] std::optional<size_t> HandleAt(QPointF place) const;
    void Choose(size_t handle);
    void MoveChosen(int brightness);

    Range m_range = DefaultRange;
    bool m_isInverted = false;
    size_t m_chosen = 0;
    int m_slope = 0;              // between an upper handle and its lower one, when it was chosen
    std::optional<double> m_grip; // while dragging: how far beside its tip the handle was taken
    std::optional<size_t> m_hot;
    CGlidingMarker m_marker{this, CGlidingMarker::Way::Straight};
};
