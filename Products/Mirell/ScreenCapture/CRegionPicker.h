// CRegionPicker: lies over all screens with the picture that was taken of them, and people draw the part that they
// want.
//
// With the mouse, or with the arrow keys and Enter at two corners. Escape gives it up.
#pragma once

#include <QImage>
#include <QWidget>

class CRegionPicker : public QWidget {
    Q_OBJECT

public:
    CRegionPicker(QImage desktop, const QRect& place); // of all screens, as Qt counts

Q_SIGNALS:
    void Picked(const QRect& part); // of the picture; empty: given up. Once

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Begin(QPoint corner);
    void Finish();
    [[nodiscard]] QRect GetFrame() const;

    const QImage m_desktop;
    std::optional<QPoint> m_corner;
    QPoint m_pointer;
};
