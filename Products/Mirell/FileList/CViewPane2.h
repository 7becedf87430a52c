// CViewPane2: above the film strip: the picture that has the focus, large, with a few commands below it.
#pragma once

#include <QWidget>

class IBrowser;

class CViewPane2 : public QWidget {
    Q_OBJECT

public:
    CViewPane2(IBrowser& browser, QWidget* parent);

protected:
    void showEvent(QShowEvent* event) override; // the first time it makes its content
    void paintEvent(QPaintEvent* event) override;

private:
    IBrowser& m_browser;
};
