// CMirellMenuCaptionBar: the top of a frame - menus, title, modes and window buttons in one band.
//
// It stands for the title bar of the desktop: dragging moves the frame, a double click maximises it, the right
// button opens the window's menu.
#pragma once

#include <QPoint>
#include <QWidget>

class CMirellModeToolBar;
class CModeFrameWnd;
class QHBoxLayout;
class QMenuBar;
class QSpacerItem;
class QToolButton;

class CMirellMenuCaptionBar : public QWidget {
    Q_OBJECT
public:
    CMirellMenuCaptionBar(CModeFrameWnd* frame, CMirellModeToolBar* modeBar);

    [[nodiscard]] QMenuBar* Menu() const { return m_menu; }
    void AddCommands(const std::vector<int>& commands); // as buttons, before those of the window
    void AddButton(QToolButton* button);                // before them
    void ShowSystemMenu(QPoint globalPosition);
    void OnWindowStateChanged(); // the middle button maximises or restores

protected:
    bool event(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void ToggleMaximized();
    void MakeRoomForMenus();

    CModeFrameWnd* m_frame;
    CMirellModeToolBar* m_modeBar;
    QMenuBar* m_menu;
    QSpacerItem* m_room; // between menus and buttons, for the title
    QHBoxLayout* m_commands;
    QToolButton* m_maximize;
    QPoint m_pressed; // where a drag would begin
};
