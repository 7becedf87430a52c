// CMirellGenericProgress: the progress window. It appears only when the work takes longer than a moment, and goes with
// this object, which is made and destroyed on the window's thread.
//
//     const auto progress = CreateProgressWindow(this, title);
//     for (int i = 0; i < count && progress->ContinueWork(); ++i) { progress->SetProgress(i, count); … }
//
// Work that can leave the window's thread uses CMirellMarqueeProgressDialog::Run instead.
#pragma once

#include "Common/Threads/UiPort.h"
#include "Common/Utils/IProgressWindow.h"

#include <QElapsedTimer>
#include <QPointer>

#include <array>
#include <atomic>

class QWidget;

class CMirellGenericProgress : public IProgressWindow {
public:
    CMirellGenericProgress(QWidget* owner, const QString& title, int showDelayMs, bool hasSecondBar = false);
    ~CMirellGenericProgress() override;

    void LetTypingGoOn(); // also while this window is seen; see CTypingAhead
    void SetNoted();      // when the session ends, the next start goes on with the work, or tells what is left

    void SetTitle(const QString& title) override;
    void SetText(const QString& text) override { SetText(text, 0); }
    void SetDetail(const QString& detail) override { SetText(detail, 1); }
    void SetCancelText(const QString& text) override;
    void ShowCancelButton(bool shows) override;
    void ShowProgressBar(bool shows) override;
    void Show() override;
    void Hide() override;
    void SetProgress(qint64 position, qint64 total) override { SetPos(position, total, 0); }
    [[nodiscard]] Progress GetProgress() const override;
    void SetSubRange(int start, int end, int total) override;
    void Cancel() override;
    [[nodiscard]] bool IsCancelled() const override { return m_isCancelled; }
    bool TakeCancelled() override;
    bool ContinueWork() override;

    // Line 1 is the second text and bar, of the part in work.
    void SetText(const QString& text, int line);
    void SetPos(qint64 done, qint64 total, int line = 0);
    void RunOnUIThread(const std::function<void(QWidget* dialog)>& call); // waits until it has run

    // On the window's thread: lets the windows live until `isDone`, which is asked after every event.
    void WaitUntil(const std::function<bool()>& isDone);

    // Whether the window's thread waits for any work now, also before its progress is seen.
    [[nodiscard]] static bool IsAnyWaiting();

private:
    class Dialog;
    struct State {
        QString title, cancelText = {};
        std::array<QString, 2> texts = {};
        std::array<Progress, 2> bars = {};
        bool showsCancel = true, showsBar = true, isNoted = false;
        std::optional<bool> isShown = {}; // nothing: after the delay
    };
    void Change(const std::function<void(State&)>& change);
    void Refresh();
    void Pump(QEventLoop::ProcessEventsFlags flags);

    QPointer<Dialog> m_dialog; // these three: the window's thread only
    QElapsedTimer m_sincePump;
    bool m_isAsking = false;
    orv::UiPort m_port;
    std::atomic<bool> m_isCancelled = false;

    mutable std::mutex m_lock; // guards the three below
    State m_state;
    std::array<int, 3> m_subRange{};
    bool m_isRefreshPosted = false; // a hundred thousand steps post no more than the window takes
};

[[nodiscard]] std::unique_ptr<IProgressWindow> CreateProgressWindow(
    QWidget* owner, const QString& title, int showDelayMs = 500);
