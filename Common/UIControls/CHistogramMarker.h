// CHistogramMarker: the three markers under a histogram or a curve that set black point, midtones and white point.
//
// They stay in order, 0 to 255. With the keyboard, Page Up and Page Down choose a marker and the arrows move it.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"

class CHistogramMarker : public CThemedControl {
    Q_OBJECT

public:
    enum Marker { None, Black, Midtone, White };
    Q_ENUM(Marker)

    explicit CHistogramMarker(QWidget* parent = nullptr);

    // The outer markers need this much room. A curve has it; a histogram above gets it by its contents margins.
    static constexpr QMargins HistogramMargins{6, 0, 6, 0};

    // Without news.
    void SetMarker(Marker marker, int value);
    void SetLevels(int black, int white, double gamma);
    void SetGamma(double gamma);
    [[nodiscard]] int GetMarker(Marker marker) const { return m_values[marker]; }
    [[nodiscard]] double GetGamma() const; // 10 with the midtones next to black, 0.1 next to white

    void SetKeepRatio(bool keeps) { m_keepsRatio = keeps; } // the midtones move along with the ends
    // People can't take the black point up to `blackLimit`, nor the white point down to just above `whiteFloor`.
    void SetLimits(int blackLimit, int whiteFloor);

    [[nodiscard]] QString GetValueText() const override;
    QSize sizeHint() const override { return {256, 14}; }

Q_SIGNALS:
    void MarkerMoved(CHistogramMarker::Marker marker, int value);
    void EditEnded(); // after a drag or a key
    void DoubleClicked(CHistogramMarker::Marker marker);
    void MenuRequested(CHistogramMarker::Marker marker);

protected:
    void PaintControl(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] double PlaceOf(Marker marker) const;
    [[nodiscard]] Marker Nearest(double x) const;
    [[nodiscard]] Marker MarkerAt(double x) const;
    void MoveChosen(int value);
    void EndEdit();

    std::array<int, 4> m_values{0, 0, 128, 255}; // by Marker
    double m_ratio = 128. / 255;                 // of the midtones between the ends
    bool m_keepsRatio = true;
    int m_blackLimit = 256, m_whiteFloor = -3;
    Marker m_chosen = Black;
    std::optional<double> m_grip; // while dragging: how far beside its tip the marker was taken
    bool m_isEdited = false;
};
