// CMirellDockingControlBar: base of all docking panes.
//
// A pane docks, floats, joins others as tabs, or hides itself at the edge of the frame. Its content is made when
// it is first seen, in OnFirstShow, so that hidden panes cost nothing at the start of the program.
#pragma once

#include <QDockWidget>
#include <QPointer>

class CMirellTabHeaderLayout;

class CMirellDockingControlBar : public QDockWidget {
    Q_OBJECT
public:
    // The control's number is its key in the saved layout and the command that shows and hides it.
    CMirellDockingControlBar(int captionId, int controlId, QWidget* frame);
    CMirellDockingControlBar(int controlId, QWidget* frame); // with the command's name as its caption
    ~CMirellDockingControlBar() override;

    [[nodiscard]] int ControlId() const { return m_controlId; }
    [[nodiscard]] QWidget* Content() const { return m_content ? m_content.get() : widget(); }
    [[nodiscard]] bool HasContent() const { return Content() != nullptr; }
    [[nodiscard]] bool IsOpen() const { return !isHidden() || m_autoHide; } // if only as a tab

    // Auto-hidden, a tab at the edge of the frame slides the content in while it is used.
    [[nodiscard]] bool IsAutoHide() const { return m_autoHide; }
    void SetAutoHide(bool autoHide);
    void TogglePin(); // of all panes that share its place as tabs
    // How wide, or high, people made what slides in; 0: as usual.
    [[nodiscard]] int GetSlideSize() const { return m_slideSize; }
    void SetSlideSize(int pixels) { m_slideSize = pixels; }
    // Slid in over the frame, the content is seen without the pane, which hears of it as if it were shown itself.
    void TellSlid(bool isSeen);
    [[nodiscard]] bool IsSeen() const { return isVisible() || (m_content && m_content->isVisible()); }

    void AddCaptionCommand(QAction* action); // as a button beside the pin

    // Makes the content when there is none yet; before it is used by others than the pane itself.
    void EnsureContent();
    // In front of the panes that share its place, with the keyboard.
    void ShowAndActivate();

Q_SIGNALS:
    void AutoHideChanged(bool autoHide);
    void SlideOutWanted();
    void Opened(); // by a command; it may need room

protected:
    virtual void OnFirstShow() = 0; // ends with setWidget

    void showEvent(QShowEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

    void moveEvent(QMoveEvent* event) override;
    bool event(QEvent* event) override;

private:
    [[nodiscard]] QList<CMirellDockingControlBar*> Group() const; // itself and its tabs
    CMirellDockingControlBar(const QString& caption, int controlId, QWidget* frame);

    int m_controlId;
    bool m_autoHide = false;
    int m_slideSize = 0;
    QList<CMirellDockingControlBar*> m_hiddenWith; // the tabs that went with it, and come back with it
    QPointer<QWidget> m_content;                   // while it is slid out, it has another parent
};
