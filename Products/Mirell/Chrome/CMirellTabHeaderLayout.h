// CMirellTabHeaderLayout: the caption of a pane, with its pin and its cross.
#pragma once

#include <QWidget>

class QDockWidget;

class CMirellTabHeaderLayout : public QWidget {
    Q_OBJECT
public:
    explicit CMirellTabHeaderLayout(QDockWidget* pane);

Q_SIGNALS:
    void PinClicked();
    void CloseClicked();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QDockWidget* m_pane;
};
