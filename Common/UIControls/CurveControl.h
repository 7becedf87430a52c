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

    static constexpr size_t MaxPoints = 256;

    void SetKind(Kind kind); // the points stay

    // Points from 0 to 1 in both directions. Without news. Of two on one x the first counts; fewer than two: the
    // straight curve.
    void SetPoints(std::vector<QPointF> points);
    [[nodiscard]] const std::vector<QPointF>& GetPoints() const { return m_points; }
    void Reset();
    // What SetPoints makes of them.
    [[nodiscard]] static std::vector<QPointF> Ordered(std::vector<QPointF> points, Kind kind = Kind::Tone);

    // Lifts all points by the difference to the offset before, with news; the second only takes note of an offset that
    // the points have already.
    void SetOffset(double offset);
    void SetOffsetValue(double offset) { m_offset = offset; }

    void SetInterpolation(CurveSpline::Mode mode);
    [[nodiscard]] std::vector<int> GetTable(int size) const; // the results, 0 to size - 1

    // Tones behind the curve, of one channel.
    void SetHistogram(const orv::ImageHistogram& histogram, orv::ImageHistogram::Channel channel);

    // Shown with the curve, not part of it.
    void SetGamma(std::optional<double> gamma);
    void SetOverlay(std::vector<double> heights); // a second curve, 0 to 1 in even steps; empty: none
    void SetMarker(std::optional<double> x);      // a triangle at the upper edge

    // For a pointer that moves over the picture: the tone under it is marked, and can be dragged up and down there.
    void HighlightLevel(std::optional<double> level);
    void BeginLevelDrag(double level);
    void DragLevel(double by); // since the last call, as a share of the height
    void EndLevelDrag();

    [[nodiscard]] QString GetValueText() const override;
    QSize sizeHint() const override { return {256, 200}; }

Q_SIGNALS:
    void CurveChanged();
    void EditEnded(); // after a drag or a key that changed it: one step to undo

protected:
    void PaintControl(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] QRectF Area() const;
    [[nodiscard]] QPointF ToPlace(QPointF point) const;
    [[nodiscard]] QPointF ToPoint(QPointF place) const;
    [[nodiscard]] int FindPoint(QPointF place) const; // -1: none there
    [[nodiscard]] int FindPointNear(double level) const;
    [[nodiscard]] bool IsEnd(int point) const;

    bool AddPoint(QPointF point); // and chooses it
    void MovePoint(int point, QPointF to);
    void RemovePoint(int point);
    void OnChanged();
    void EndEdit();
    bool TakeKey(const QKeyEvent& event);
    void SetHot(int point);

    void PaintBackdrop(QPainter& painter);
    void PaintGuides(QPainter& painter) const;
    void PaintValues(QPainter& painter, QPointF point) const;
    void PaintLine(QPainter& painter, const std::function<double(double)>& heightAt, const QPen& pen) const;

    Kind m_kind;
    std::vector<QPointF> m_points; // in the order of x, and apart
    CurveSpline::Mode m_mode = CurveSpline::Mode::Cubic;
    CurveSpline m_curve;
    double m_offset = 0;
    int m_chosen = 0;
    int m_hot = -1; // under the pointer, or near the marked level
    bool m_drags = false;
    bool m_isEdited = false; // since the last EditEnded
    QPointF m_grip;          // from the pointer to the dragged point
    std::optional<double> m_level, m_gamma, m_marker;
    std::vector<double> m_overlay;
    orv::ImageHistogram m_histogram;
    orv::ImageHistogram::Channel m_channel = orv::ImageHistogram::Luminance;
    QImage m_hues; // the backdrop of a hue curve
};
