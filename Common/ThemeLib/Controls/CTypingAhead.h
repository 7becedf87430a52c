// CTypingAhead: what somebody types and clicks while a picture is saved. It is done once nothing waits any more: the
// text may belong to the next picture by then.
//
// Qt drops the keys and clicks of a window that a modal one guards, also those that were made shortly before: the arrow
// for the next picture, right behind Ctrl+S. These are taken before the progress is shown. While somebody types into a
// text, the progress isn't modal, and this guards the windows in its place: what is typed goes on counting.
#pragma once

#include <QDialog>
#include <QPointer>

#include <deque>
#include <memory>

class QWindow;

class CTypingAhead : public QObject {
public:
    // False: no text has the keyboard. The dialog is about to be shown, and must leave it there.
    static bool Begin(QWidget* owner, QDialog& progress);
    [[nodiscard]] static bool IsText(const QWidget* widget); // keys are letters there
    static void Forget(); // the work was given up, and nobody knows what the keys would do now
    // Somebody may have clicked into a window that isn't guarded yet, and that click is only done later: until then,
    // what he saw there has to stay in its place.
    [[nodiscard]] static bool MayHaveClicks();

private:
    struct Input {
        QPointer<QWindow> window;
        std::unique_ptr<QEvent> event;
        bool isForText;
    };
    CTypingAhead();
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void DoNext();

    static QPointer<CTypingAhead> s_current;
    QPointer<QDialog> m_progress; // the last one: saving has several
    QPointer<QWidget> m_window;   // with the text
    std::deque<Input> m_inputs;
    bool m_isTyping = false; // into a text
    bool m_isTaking = false; // what was made before the progress is seen
    bool m_isDoing = false;  // one of them
    int m_looks = 0;         // since nothing waits
};
