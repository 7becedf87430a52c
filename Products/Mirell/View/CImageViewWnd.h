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

    // The frame that the user draws: by dragging where nothing scrolls, with Shift everywhere.
    [[nodiscard]] const QRect& GetSelection() const { return m_selection; } // in picture pixels
    [[nodiscard]] bool IsInSelection(QPointF position) const;
    void ClearSelection();
    void ZoomToSelection();
    void ZoomToNextFrame(bool on); // the next drag draws a frame in any case, which is then zoomed to
    [[nodiscard]] bool IsZoomingToNextFrame() const { return m_zoomsToFrame; }

Q_SIGNALS:
    void Stepped(int direction);     // +1 the next picture, -1 the previous one
    void PageStepped(int direction); // of a file with several
    void ZoomStepped(int direction, QPointF position);
    void LeaveRequested(); // a double click
    void FullScreenRequested();
    void PlayRequested();
    void SelectionChanged();
    void PointerMoved(QPointF position);

protected:
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    void OnClicked(QPointF position);
    void DrawFrameTo(QPointF position);
    void FinishFrame();
    void ScrollWhileFraming();
    void ForgetOldSelection(); // of another picture
    void Select(const QRect& selection);
    [[nodiscard]] QRectF ToWidget(const QRectF& part) const;

    bool m_clickZooms = true;
    int m_panSpeed = 1;
    int m_wheel = 0; // what is left of the last turn: fine wheels send many small ones
    QString m_message;
    bool m_isPlayable = false;
    bool m_hidesPointer = false;
    QBasicTimer m_pointerRests, m_clickWaits;
    QPointF m_clickedAt;

    QRect m_selection;
    QString m_selectionFile;
    int m_selectionPage = 0;
    QSize m_selectionSpace;              // the picture's size, which changes when it is turned
    std::optional<QPointF> m_frameStart; // in picture pixels, while the button is held
    QPointF m_pressedAt;
    bool m_isFraming = false; // the mouse has moved far enough
    bool m_zoomsToFrame = false;
    QBasicTimer m_frameScrolls;
};
