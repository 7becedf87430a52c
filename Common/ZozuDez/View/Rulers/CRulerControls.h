// CRulerControls: a ruler along the top or the left of the view. Guides are pulled out of it; its menu has the units.
#pragma once

#include <QWidget>

#include <optional>

namespace orv {

class CEditDIBView;

enum class RulerUnit { Pixels = 0, Centimetres = 1, Inches = 2, Percent = 3 };

// The units between two numbers, when one unit is so long on the screen.
[[nodiscard]] int GetRulerLabelStep(double lengthOfUnit, RulerUnit unit);

class CRulerControls : public QWidget {
    Q_OBJECT

public:
    static constexpr int Thickness = 20;

    CRulerControls(Qt::Orientation orientation, CEditDIBView& view, QWidget* parent);

    void SetUnit(RulerUnit unit);
    [[nodiscard]] RulerUnit GetUnit() const { return m_unit; }
    void SetResolution(double pixelsPerInch);

Q_SIGNALS:
    void UnitChosen(orv::RulerUnit unit);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    [[nodiscard]] double PixelsPerUnit() const;
    [[nodiscard]] double Along(QPointF point) const { return m_isHorizontal ? point.x() : point.y(); }

    const bool m_isHorizontal;
    CEditDIBView& m_view;
    RulerUnit m_unit = RulerUnit::Pixels;
    double m_pixelsPerInch = 300;
};

} // namespace orv
