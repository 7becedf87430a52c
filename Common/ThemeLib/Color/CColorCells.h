// CColorCells: ready-made colours as a honeycomb: 127 around white, or the greys from white to black.
//
// The arrow keys walk from cell to cell.
#pragma once

#include "Common/ThemeLib/CThemedControl.h"

class CColorCells : public CThemedControl {
    Q_OBJECT

public:
    enum class Kind { Colors, Greys };
    explicit CColorCells(Kind kind, QWidget* parent = nullptr);

    void SetColor(const QColor& color); // without news; marks its cell, when there is one

    [[nodiscard]] QString GetValueText() const override;
    QSize sizeHint() const override;

Q_SIGNALS:
    void Picked(const QColor& color);
    void DoubleClicked();

protected:
    void PaintControl(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    struct Cell {
        QPointF center; // from the middle of the control, in widths of a cell
        QColor color;
        double size = 1;
    };
    [[nodiscard]] QPolygonF Outline(const Cell& cell) const;
    [[nodiscard]] int CellAt(QPointF place) const; // -1: none
    void Pick(int cell);

    Kind m_kind;
    std::vector<Cell> m_cells;
    int m_chosen = -1;
};
