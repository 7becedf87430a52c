// CEarlierInput: what was pressed and clicked before a progress window was seen: the arrow for the next picture, right
// behind Ctrl+S. Qt would drop it once that window guards the others. It is done when nothing waits any more.
#pragma once

#include <QObject>
#include <QPointer>

#include <deque>
#include <memory>

class QDialog;
class QWindow;

class CEarlierInput : public QObject {
public:
    static void Keep(QDialog& progress); // that is about to be shown
    static void Forget();                // the work was given up

private:
    struct Input {
        QPointer<QWindow> window;
        std::unique_ptr<QEvent> event;
    };
    CEarlierInput();
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void DoNext();

    static QPointer<CEarlierInput> s_current;
    QPointer<QDialog> m_progress; // the last one: saving has several
    std::deque<Input> m_inputs;
    bool m_isKeeping = false, m_isDoing = false;
    int m_looks = 0; // since nothing waits
};
