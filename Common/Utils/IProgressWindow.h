// IProgressWindow: what long work tells the person who waits for it, and hears from them. Any thread may call it.
//
// Work on a thread gets one from CMirellMarqueeProgressDialog::Run; steps that must run on the window's thread make
// one with CreateProgressWindow (Common/ThemeLib/Controls/CMirellGenericProgress.h).
#pragma once

#include <QString>

#include <functional>

class IProgressWindow {
public:
    virtual ~IProgressWindow() = default;

    virtual void SetTitle(const QString& title) = 0;
    virtual void SetText(const QString& text) = 0;
    virtual void SetDetail(const QString& detail) = 0; // a second line: the file in work
    virtual void SetCancelText(const QString& text) = 0;
    virtual void ShowCancelButton(bool shows) = 0;
    virtual void ShowProgressBar(bool shows) = 0;
    virtual void Show() = 0; // without waiting for the delay
    virtual void Hide() = 0; // while something else is asked

    struct Progress {
        qint64 position = 0, total = 0; // without a total, the bar only shows that something goes on
        bool operator==(const Progress&) const = default;
    };
    virtual void SetProgress(qint64 position, qint64 total) = 0;
    [[nodiscard]] virtual Progress GetProgress() const = 0;
    // From now on, progress fills only this piece of a bar of `total`: one phase of several.
    virtual void SetSubRange(int start, int end, int total) = 0;
    void ClearSubRange() { SetSubRange(0, 0, 0); }

    virtual void Cancel() = 0;
    [[nodiscard]] virtual bool IsCancelled() const = 0;
    virtual bool TakeCancelled() = 0; // and forgets it: for work that asks "really?"
    // Between two steps. On the window's thread it lets the windows live. False: stop.
    virtual bool ContinueWork() = 0;

    // For code that knows no windows: tells position and total, and answers whether to go on.
    [[nodiscard]] std::function<bool(qint64, qint64)> GetProgressCallback()
    {
        return [this](qint64 position, qint64 total) {
            SetProgress(position, total);
            return ContinueWork();
        };
    }
};
