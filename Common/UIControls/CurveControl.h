// CurveControl: a curve that people bend to change tones or colours. Tones run from left to right, results upwards.
//
// A click makes a point, dragging moves it, dragging it out or Delete takes it away. With the keyboard, Page Up and
// Page Down choose a point, the arrows move it, Insert makes one beside it.
#pragma once

#include "Common/PImage/ImageHistogram.h"
#include "Common/ThemeLib/CThemedControl.h"
#include "Common/Utils/CurveSpline.h"

class CurveControl : public CThemedControl {
    Q_OBJECT

public:
    // What the curve changes. In all but the first, both ends are one hue and stay at the same height.
    enum class Kind { Tone, HueSaturation, HueLightness, HueHue };

    explicit CurveControl(Kind kind = Kind::Tone, QWidget* parent = nullptr);

    // Points from 0 to 1 in both directions, in the order of x. Without news; fewer than two: the straight curve.
    void SetPoints(std::vector<QPointF> points);
    [[nodiscard]] const std::vector<QPointF>& GetPoints() const { return m_points; }
    void Reset() { SetPoints({}); }

    void SetInterpolation(CurveSpline::Mode mode);
    [[nodiscard]] std::vector<int> GetTable(int size) const; // the results, 0 to size - 1

    // Tones behind the curve, of one channel.
    void SetHistogram(const orv::ImageHistogram& histogram, orv::ImageHistogram::Channel channel);

    // For a pointer that moves over the picture: the tone under it is marked, and can be dragged up and down there.
    void HighlightLevel(std::optional<double> level);
    void BeginLevelDrag(double level);
    void DragLevel(double by); // since the last call, as a share of the height

    QSize sizeHint() const override { return {256, 200}; }

Q_SIGNALS:
    void CurveChanged();

protected:
    void PaintControl(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] QRectF Area() const;
    [[nodiscard]] QPointF ToPlace(QPointF point) const;
    [[nodiscard]] QPointF ToPoint(QPointF place) const;
    [[nodiscard]] int FindPoint(QPointF place) const; // -1: none there
    [[nodiscard]] bool IsEnd(int point) const;

    int AddPoint(QPointF point);
    void MovePoint(int point, QPointF to);
    void RemovePoint(int point);
    void OnChanged();

    Kind m_kind;
    std::vector<QPointF> m_points;
    CurveSpline::Mode m_mode = CurveSpline::Mode::Cubic;
    CurveSpline m_curve;
    int m_chosen = 0;
    bool m_drags = false;
    std::optional<double> m_level;
    orv::ImageHistogram m_histogram;
    orv::ImageHistogram::Channel m_channel = orv::ImageHistogram::Luminance;
};
