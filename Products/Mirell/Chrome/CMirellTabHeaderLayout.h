// CMirellTabHeaderLayout: the caption of a pane, with its pin and its cross, and a button for each action that the pane
// has. A floating pane has no edge to hide at, so it has no pin; in place of the title it has the tabs of all panes
// that share its window. One that is dragged out floats alone.
#pragma once

#include <QWidget>

class CMirellDockingControlBar;
class QBoxLayout;
class QDockWidget;
class QMenu;
class QSpacerItem;
class QTabBar;
class QToolButton;

class CMirellTabHeaderLayout : public QWidget {
    Q_OBJECT
public:
    explicit CMirellTabHeaderLayout(QDockWidget* pane);

    void AddCommand(QAction* action);                            // it follows its enabling, check mark and tip
    void SetTabs(const QList<CMirellDockingControlBar*>& panes); // with its own; a single one has its title
    [[nodiscard]] const QList<CMirellDockingControlBar*>& GetTabs() const { return m_panes; }
    void ShowMenu(QPoint place);
    [[nodiscard]] QSize sizeHint() const override;

Q_SIGNALS:
    void MenuAboutToShow(QMenu& menu);
    void PinClicked();
    void CloseClicked();
    void CloseGroupClicked(); // with the panes that share its place
    void TabDragged(CMirellDockingControlBar* pane, QPoint mouse);

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* tabs, QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void ShowTab(int index);
    void ShowOwnTab();

    QDockWidget* m_pane;
    QList<CMirellDockingControlBar*> m_panes; // of the tabs
    QTabBar* m_tabs;
    QSpacerItem* m_titleRoom;
    QBoxLayout* m_buttons;
    QToolButton* m_pin;
};
