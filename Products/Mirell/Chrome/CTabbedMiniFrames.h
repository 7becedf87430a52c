// CTabbedMiniFrames: floating panes that share one window, as tabs in its caption.
//
// A pane that is dropped on the caption of a floating one joins it; one whose tab is dragged out floats alone. Each
// stays a floating pane of the frame, shown, hidden and stored like any other. Only the one in front is on the screen;
// the others wait behind it, and take its place when they come forward. (Qt can put floating panes together, too, but
// loses track of them after some eighty drags, and crashes.)
#pragma once

#include <QEvent>
#include <QHash>
#include <QObject>
#include <QPointer>

class CMirellDockingControlBar;
class CModeFrameWnd;
class QMainWindow;
class QMenu;
class QRubberBand;

class CTabbedMiniFrames : public QObject {
    Q_OBJECT
public:
    explicit CTabbedMiniFrames(CModeFrameWnd* frame);
    ~CTabbedMiniFrames() override;
    [[nodiscard]] static CTabbedMiniFrames& Of(const CModeFrameWnd& frame); // every frame has one

    void Add(CMirellDockingControlBar* pane);

    void Join(CMirellDockingControlBar& pane, CMirellDockingControlBar& other); // with all that it carries
    // After panes were closed or docked. What stood in one window with a pane that was dropped into the frame goes
    // there, too.
    void Settle();

    // All floating panes and bars of the frame, while another mode takes its place.
    void ShowFloatingParts(bool show);

    // By their numbers the pane in front, and all tabs.
    using Memory = QList<std::pair<int, QList<int>>>;
    [[nodiscard]] const Memory& GetMemory() const { return m_windows; }
    void SetMemory(const Memory& windows);

    // While a pane is dragged, or a maximised window has just appeared, Qt lays the frame out by a state that it keeps,
    // and would crash over panes that have moved since.
    [[nodiscard]] static bool IsQtAtWork(const QMainWindow& frame);

protected:
    bool eventFilter(QObject* pane, QEvent* event) override;

private:
    using Window = Memory::value_type;
    [[nodiscard]] Memory::iterator Find(const CMirellDockingControlBar& pane);
    [[nodiscard]] QList<CMirellDockingControlBar*> GetOthers(const CMirellDockingControlBar& pane) const;
    void BringForward(Window& window, CMirellDockingControlBar& pane);
    void ComeBeside(CMirellDockingControlBar& pane);
    void Leave(CMirellDockingControlBar& pane);
    void DragOut(CMirellDockingControlBar& pane, QPoint mouse);
    void SetDropTarget(CMirellDockingControlBar& pane, CMirellDockingControlBar* target);
    void FillMenu(CMirellDockingControlBar& pane, QMenu& menu);
    void ShowTabs(const QList<int>& panes);
    void KeepPlace(CMirellDockingControlBar& pane, QEvent::Type event);

    CModeFrameWnd& m_frame;
    Memory m_windows;
    QHash<int, QPoint> m_places; // of floating panes, before they seemed to be in the corner of the screen
    QPointer<CMirellDockingControlBar> m_dropTarget; // its caption is under the mouse that drags another one
    std::unique_ptr<QRubberBand> m_dropHint;
};
