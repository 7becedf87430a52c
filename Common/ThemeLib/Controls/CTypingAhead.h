// CTypingAhead: what somebody types into a text while a progress window is open. It gets there once nothing waits any
// more: the text may belong to the next picture by then.
//
// Qt drops the keys of a window that a modal one guards, also those that were pressed shortly before. So while somebody
// types, the progress isn't modal, and this guards the windows in its place.
#pragma once

#include <QDialog>
#include <QPointer>

#include <deque>
#include <memory>

class CTypingAhead : public QObject {
public:
    // False: no text has the keyboard. The dialog is about to be shown, and must leave it there.
    static bool Begin(QWidget* owner, QDialog* progress);
    [[nodiscard]] static bool IsText(const QWidget* widget); // keys are letters there
    static void Forget(); // the work was given up, and nobody knows what the keys would do now

private:
    explicit CTypingAhead(QWidget* window);
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void Release();

    static QPointer<CTypingAhead> s_current;
    QWidget* const m_window;
    QPointer<QDialog> m_progress; // the last one: saving has several
    std::deque<std::unique_ptr<QEvent>> m_keys;
    const QEvent* m_typed = nullptr; // just now, by us
};
