// CImageViewWnd: the picture in the middle of the View window, with what the mouse does to it.
//
// It zooms, pans and selects by itself; for everything else it asks its frame.
#pragma once

#include "Common/RImage/View/CViewSelection.h"
#include "Common/RImage/View/ImageView.h"
#include "Common/RImage/View/MagnifyWindow.h"

#include <QElapsedTimer>

// What the left button does; with all but the first the right one pans. The numbers are stored in settings. With Faces
// the left button belongs to what lies over the picture.
enum class ViewTool { Scroll = 0, Select = 1, Zoom = 2, Faces = 3 };

class CImageViewWnd : public orv::ImageView {
    Q_OBJECT
public:
    explicit CImageViewWnd(QWidget* parent);

    void SetTool(ViewTool tool);
    [[nodiscard]] ViewTool GetTool() const { return m_tool; }
    // A click shows the single pixels at its point, the next one what was before. Holding the button only peeks.
    void SetClickZoom(bool on) { m_clickZooms = on; }
    void UndoClickZoom();                 // unless the zoom has changed since
    void SetMessage(const QString& text); // in the middle, instead of a picture
    void SetPlayable(bool on);            // a film: a click plays it
    void HidePointerWhenIdle(bool on);
    void ShowMagnifier(const std::optional<orv::MagnifierSettings>& glass); // in the place of the pointer

    // The frame that the user draws: by dragging where that does nothing else, with Shift everywhere.
    [[nodiscard]] const QRect& GetSelection() const { return m_selection.GetRect(); } // in picture pixels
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
    void DragRequested(); // of the file, with the right button
    void SelectionChanged();
    void ToolChanged();
    void PointerMoved(QPointF position);

protected:
    [[nodiscard]] Qt::CursorShape GetPointer(QPointF position) const override;

    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    enum class Drag {
        None,     // or a pan with the left button
        Peek,     // the press has zoomed to the actual size
        Swipe,    // a finger, where nothing scrolls
        MayFrame, // not yet far enough
        Frame,    // a new one, or a handle
        MayMenu,  // the right button, not yet moved
        RightPan,
        Finished // nothing more happens until the buttons are up
    };
    struct Zoom {
        orv::ZoomMode mode = orv::ZoomMode::FitWindow;
        double factor = 1;
    };

    void PressLeft(QMouseEvent& event);
    void MoveRight(QPointF position);
    void ReleaseRight(const QMouseEvent& event);
    void OnClicked(QPointF position);
    void ZoomToActualSizeAt(QPointF position);
    void Restore(Zoom zoom);
    [[nodiscard]] bool MayClickZoom() const;

    // ImageViewWndSelection.cpp
    [[nodiscard]] Qt::Edges HitHandle(QPointF position) const;
    void DrawFrameTo(QPointF position);
    void FinishFrame();
    void ScrollWhileFraming();
    void ForgetOldSelection(); // of another picture
    [[nodiscard]] QRectF ToWidget(const QRectF& part) const;

    ViewTool m_tool = ViewTool::Scroll;
    Drag m_drag = Drag::None;
    QPointF m_pressedAt;
    QElapsedTimer m_sincePress, m_sinceShown;
    bool m_clickZooms = true;
    std::optional<Zoom> m_beforeClickZoom;
    Zoom m_atPress;  // a double click takes back what its first click did
    int m_wheel = 0; // what is left of the last turn: fine wheels send many small ones

    QString m_message;
    bool m_isPlayable = false;
    bool m_hidesPointer = false;
    QBasicTimer m_pointerRests;
    orv::MagnifyWindow* m_glass = nullptr;

    orv::CViewSelection m_selection;
    QString m_selectionFile;
    int m_selectionPage = 0;
    QSize m_selectionSpace; // the picture's size, which changes when it is turned
    bool m_zoomsToFrame = false;
    QBasicTimer m_frameScrolls;
};
