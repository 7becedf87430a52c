// CCImageView: a compared picture, with what the mouse and the arrows do to it. For everything else it asks its pane.
#pragma once

#include "Common/RImage/View/ImageView.h"

class CCImageView : public orv::ImageView {
    Q_OBJECT

public:
    explicit CCImageView(QWidget* parent);

    void SetMessage(const QString& text); // in the middle, where there is no picture

Q_SIGNALS:
    void Stepped(int direction); // +1 the next picture, -1 the previous one
    void ZoomStepped(int direction, QPointF position);
    void MenuRequested(QPoint globalPosition);

protected:
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    QString m_message;
    int m_wheel = 0; // what is left of the last turn: fine wheels send many small ones
};
