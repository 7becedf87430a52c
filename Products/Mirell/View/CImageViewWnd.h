// CImageViewWnd: the picture in the middle of the View window. It hands the frame what mouse and wheel ask for.
#pragma once

#include "Common/RImage/View/ImageView.h"

class CImageViewWnd : public orv::ImageView {
    Q_OBJECT
public:
    explicit CImageViewWnd(QWidget* parent);

    void SetClickZoom(bool on) { m_clickZooms = on; }
    void SetPanSpeed(int speed) { m_panSpeed = speed; }
    void SetMessage(const QString& text); // in the middle, instead of a picture
    void SetPlayable(bool on);            // a film: a click plays it
    void HidePointerWhenIdle(bool on);

Q_SIGNALS:
    void Stepped(int direction);     // +1 the next picture, -1 the previous one
    void PageStepped(int direction); // of a file with several
    void ZoomStepped(int direction, QPointF position);
    void LeaveRequested(); // a double click
    void FullScreenRequested();
    void PlayRequested();

protected:
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    bool m_clickZooms = true;
    int m_panSpeed = 1;
    int m_wheel = 0; // what is left of the last turn: fine wheels send many small ones
    QString m_message;
    bool m_isPlayable = false;
    bool m_hidesPointer = false;
    QBasicTimer m_pointerRests, m_clickWaits;
    QPointF m_clickedAt;
};
