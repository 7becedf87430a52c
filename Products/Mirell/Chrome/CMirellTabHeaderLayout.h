// CMirellTabHeaderLayout: the caption of a pane, with its pin and its cross, and a button for each action that the pane
// has.
#pragma once

#include <QWidget>

class QBoxLayout;
class QDockWidget;

class CMirellTabHeaderLayout : public QWidget {
    Q_OBJECT
public:
    explicit CMirellTabHeaderLayout(QDockWidget* pane);

    void AddCommand(QAction* action); // it follows its enabling, check mark and tip

Q_SIGNALS:
    void PinClicked();
    void CloseClicked();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QDockWidget* m_pane;
    QBoxLayout* m_buttons;
};
