// CEZSnakeCtrl: shows that something goes on whose length nobody knows. It moves as long as it is visible.
#pragma once

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QWidget>

class CEZSnakeCtrl : public QWidget {
    Q_OBJECT

public:
    explicit CEZSnakeCtrl(QWidget* parent = nullptr);

    [[nodiscard]] QSize sizeHint() const override { return {100, 4}; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    QBasicTimer m_timer;
    QElapsedTimer m_moving;
};
