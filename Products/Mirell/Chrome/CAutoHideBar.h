// CAutoHideBar: the strip at an edge of the frame with a tab for each auto-hidden pane.
//
// A click slides the pane's content over the frame; it goes again when something else is clicked or with Escape. Its
// inner edge can be dragged.
#pragma once

#include <QFrame>
#include <QPointer>
#include <QToolBar>

class CMirellDockingControlBar;
class QMainWindow;

class CAutoHideBar : public QToolBar {
    Q_OBJECT
public:
    CAutoHideBar(QMainWindow* frame, Qt::DockWidgetArea side);

    void Add(CMirellDockingControlBar* pane);
    void Remove(CMirellDockingControlBar* pane);

    void SlideOut(CMirellDockingControlBar* pane);
    void SlideIn();

protected:
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void PlaceFlyOut();
    [[nodiscard]] bool IsAtEdge(QPointF point) const; // in the fly-out: the one that can be dragged
    bool DragEdge(QEvent* event);

    QMainWindow* m_frame;
    Qt::DockWidgetArea m_side;
    QPointer<QFrame> m_flyOut; // holds the content while it is used
    QPointer<CMirellDockingControlBar> m_open;
    bool m_isDragged = false;
    QHash<CMirellDockingControlBar*, QAction*> m_tabs;
};
