// CMirellTabHeaderLayout: the caption of a pane, with its pin and its cross, and a button for each action that the pane
// has. A floating pane has no edge to hide at, so it has no pin.
#pragma once

#include <QWidget>

class QBoxLayout;
class QDockWidget;
class QToolButton;

class CMirellTabHeaderLayout : public QWidget {
    Q_OBJECT
public:
    explicit CMirellTabHeaderLayout(QDockWidget* pane);

    void AddCommand(QAction* action); // it follows its enabling, check mark and tip

Q_SIGNALS:
    void PinClicked();
    void CloseClicked();
    void CloseGroupClicked(); // with the panes that share its place

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    QDockWidget* m_pane;
    QBoxLayout* m_buttons;
    QToolButton* m_pin;
};
