// CORVLoadSpin: a small turning arc beside something that goes on in the background. Stopped, it shows nothing.
//
// A parent with cells that are still loading keeps one hidden, calls DrawFrame for each of them while it paints, and
// repaints on Turned.
#pragma once

#include <QBasicTimer>
#include <QWidget>

class CORVLoadSpin : public QWidget {
    Q_OBJECT

public:
    explicit CORVLoadSpin(QWidget* parent = nullptr, int size = 16);

    void Start();
    void Stop();
    [[nodiscard]] bool IsRunning() const { return m_timer.isActive(); }

    void DrawFrame(QPainter& painter, const QRectF& cell) const; // in its middle

Q_SIGNALS:
    void Turned();

protected:
    void paintEvent(QPaintEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    QBasicTimer m_timer;
    int m_degrees = 0;
};
