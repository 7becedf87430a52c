// CMobileSyncAlert: a note in the corner of the screen that goes by itself. A click on it does what it offers.
#pragma once

#include <QBasicTimer>
#include <QString>
#include <QWidget>

#include <functional>

class CMobileSyncAlert : public QWidget {
public:
    // One at a time: a new one takes the place of the last, and tells its problem, too. It deletes itself.
    static void Show(const QString& text, const QString& action, std::function<void()> run);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    CMobileSyncAlert(const QString& text, const QString& action, std::function<void()> run);
    void Run();

    std::function<void()> m_run;
    QString m_problem; // that it tells of, perhaps beside other news
    QBasicTimer m_life;
};
