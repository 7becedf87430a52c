// SurveyWindow: the whole picture of an image view in small. What the view shows is outlined and can be dragged.
#pragma once

#include <QImage>
#include <QWidget>

namespace orv {

class ImageView;

class SurveyWindow : public QWidget {
    Q_OBJECT
public:
    SurveyWindow(ImageView& host, QWidget* parent);

    // As a window under the held mouse button, which drags the outlined part at once. Releasing it, or a key, ends it.
    static void PopUp(ImageView& host, QPoint globalPosition);

    QSize sizeHint() const override { return {240, 180}; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void TakePicture();
    [[nodiscard]] QRectF PictureRect() const;
    [[nodiscard]] QRectF SeenRect() const;
    void ScrollHostTo(QPointF position); // it is then in the middle of the view

    ImageView& m_host;
    QImage m_picture;         // in the size of this window
    bool m_isCurrent = false; // made from the pixels that the host has
    QPointF m_grip;           // from the middle of the outlined part to the mouse
};

} // namespace orv
