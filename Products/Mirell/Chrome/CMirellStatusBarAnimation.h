// CMirellStatusBarAnimation: one piece of long work in the status bar: what it is, how far it has come, and Cancel.
//
//     m_progress = new CMirellStatusBarAnimation(StatusBar(), [this] { m_threads.QuitAll(false); });
//     m_progress->SetProgress(Str(1582), done, total);
//
// Each piece of work has its own, so that cancelling one leaves the others alone. They stand side by side, and none
// moves when another one comes or goes: a click would cancel something else.
#pragma once

#include "Common/ThemeLib/LongWork.h"

#include <QBasicTimer>
#include <QWidget>

#include <functional>

class CMirellLabel;
class CMirellStatusBar;
class QProgressBar;
class QToolButton;

class CMirellStatusBarAnimation
    : public QWidget
    , public ILongWork {
    Q_OBJECT
public:
    CMirellStatusBarAnimation(CMirellStatusBar* bar, std::function<void()> cancel); // empty: it can't be cancelled here
    void SetClicked(std::function<void()> clicked);
    void SetContextMenu(std::function<void(const QPoint& onScreen)> open); // for the right button
    // Says what the work is, in place of SetProgress: for a text that takes time and isn't always seen.
    void SetTextProvider(std::function<QString()> provide) { m_provideText = std::move(provide); }

    // Appears only when the work takes longer than a moment. A total of 0: nobody knows how much there is.
    void SetProgress(const QString& what, int done = 0, int total = 0);
    void Stop();
    void End(); // for the last time; in place of deleting it, which would move the others
    // For work that changes files or the catalog: its window closes when it has ended, or after a question.
    // `stop`: for work that would go on at the next start, when the person wants it to stop.
    void AskBeforeClosing(const QString& work, std::function<void()> stop = {});
    // Of all windows, the first such work that goes on; empty when there is none.
    [[nodiscard]] static QString FindUnfinishedWork();
    // For work that is soon done and begins with one click: a signal to end waits for it, as it asks nobody.
    void HoldEnd() { m_holdsEnd = true; }
    [[nodiscard]] static QString FindWorkThatHoldsEnd(); // empty when there is none
    void SetNoted() { m_isNoted = true; }                // when the session ends, the next start goes on with the work
    [[nodiscard]] QString GetWorkInHand() const override;

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    bool eventFilter(QObject* window, QEvent* event) override;

private:
    [[nodiscard]] bool IsAtWork() const { return !isHidden() || m_appear.isActive(); } // soon to be seen
    [[nodiscard]] static const CMirellStatusBarAnimation* FindAtWork(
        const std::function<bool(const CMirellStatusBarAnimation&)>& suits);
    void ShowText(const QString& text);
    void KeepPlaces();

    CMirellLabel* m_text;
    QToolButton* m_cancel = nullptr;
    QProgressBar* m_bar;
    QBasicTimer m_appear;
    QString m_unfinishedWork;
    bool m_isOver = false, m_holdsEnd = false, m_isNoted = false, m_isCancelled = false;
    std::function<void()> m_clicked, m_stop;
    std::function<void(const QPoint&)> m_openMenu;
    std::function<QString()> m_provideText;
};
