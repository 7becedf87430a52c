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

    QSize sizeHint() const override { return {240, 180}; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

private:
    void TakePicture();
    [[nodiscard]] QRectF PictureRect() const;
    void ScrollHostTo(QPointF position); // it is then in the middle of the view

    ImageView& m_host;
    QImage m_picture;          // in the size of this window
    const void* m_source = {}; // the pixels that it was made from
};

} // namespace orv
