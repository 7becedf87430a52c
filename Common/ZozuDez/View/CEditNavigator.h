// CEditNavigator: the whole picture of a layer view in small. What the view shows is outlined and can be dragged.
#pragma once

#include <QImage>
#include <QWidget>

namespace orv {

class CLayerView;

class CEditNavigator : public QWidget {
    Q_OBJECT

public:
    CEditNavigator(CLayerView& view, QWidget* parent);

    [[nodiscard]] QSize sizeHint() const override { return {240, 180}; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

private:
    [[nodiscard]] QRectF PictureRect() const;
    [[nodiscard]] QTransform FromImage() const;
    [[nodiscard]] QRectF SeenRect() const;

    CLayerView& m_view;
    QImage m_picture; // the overview at this size
    qint64 m_overviewKey = 0;
    QPointF m_grip; // from the middle of the outlined part to the mouse
};

} // namespace orv
