// CScanArea: the glass of the scanner as its preview shows it, with a frame around what will be scanned.
//
// People draw a frame, drag its edges or move it; the arrow keys move it, with Shift they change its size. A double
// click takes the whole glass.
#pragma once

#include <QImage>
#include <QWidget>

class CScanArea : public QWidget {
    Q_OBJECT

public:
    CScanArea();

    void SetGlass(QSizeF size); // its shape
    void SetPicture(const QImage& picture);
    [[nodiscard]] QRectF GetArea() const { return m_area; } // parts of the glass: 0 to 1
    void SetArea(const QRectF& area);

    [[nodiscard]] QSize sizeHint() const override { return {380, 460}; }

Q_SIGNALS:
    void AreaChanged(); // by the person

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] QRectF GetGlass() const; // on the screen
    [[nodiscard]] QRectF ToScreen(const QRectF& area) const;
    [[nodiscard]] QPointF ToGlass(QPointF place) const;
    [[nodiscard]] Qt::Edges FindEdges(QPointF place) const;
    void Change(QRectF area);

    QImage m_picture;
    QSizeF m_size{210, 297};
    QRectF m_area{0, 0, 1, 1};

    struct Drag {
        QPointF from; // on the glass
        QRectF area;  // as it was
        Qt::Edges edges;
        bool isNew = false;
    };
    std::optional<Drag> m_drag;
};
