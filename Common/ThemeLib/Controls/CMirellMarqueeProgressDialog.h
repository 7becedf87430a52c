// CMirellMarqueeProgressDialog: runs work on a thread while a window waits for it, and shows how far it is.
//
//     const auto result = CMirellMarqueeProgressDialog::Run(this,
//         {.title = Str(1250), .text = Str(1251), .work = [=](MP_Callbacks& progress) {
//              for (int i = 0; i < count && !progress.IsCancelled(); ++i) {
//                  progress.SetPos(i, count);
//                  ...
//              }
//              return true;
//          }});
//
// The dialog appears only when the work takes longer than a moment. Work that may go on beside the person's own belongs
// into the status bar instead.
#pragma once

#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Threads/UiPort.h"

#include <atomic>
#include <thread>

class QLabel;
class QProgressBar;

enum class ORV_ProgressMarqueeResult { Failed, Succeeded, Cancelled };

class CMirellMarqueeProgressDialog;

// What the work may tell and ask, on its own thread.
class MP_Callbacks {
public:
    [[nodiscard]] bool IsCancelled() const { return m_cancelled; }

    // Without a total the bar only shows that something goes on. Line 1 is the second bar, of the part in work.
    void SetPos(int done, int total, int line = 0);
    void SetText(const QString& text, int line = 0);
    void RunOnUIThread(const std::function<void(QWidget* dialog)>& call); // waits until it has run

private:
    friend class CMirellMarqueeProgressDialog;
    explicit MP_Callbacks(CMirellMarqueeProgressDialog* dialog);

    CMirellMarqueeProgressDialog* m_dialog; // for calls through the port only
    orv::UiPort m_port;
    std::atomic<bool> m_cancelled = false;
};

struct MarqueeProgressParams {
    QString title = {}, text = {};
    std::function<bool(MP_Callbacks&)> work = {}; // false: it failed, and has said why
    bool hasSecondLine = false;
    bool canCancel = true;
    int showDelayMs = 500;
};

class CMirellMarqueeProgressDialog : public CMirellDialog {
    Q_OBJECT

public:
    static ORV_ProgressMarqueeResult Run(QWidget* owner, const MarqueeProgressParams& params);

    void reject() override; // Cancel, and Escape: asks the work to stop, and waits for it

private:
    friend class MP_Callbacks;
    CMirellMarqueeProgressDialog(QWidget* owner, const MarqueeProgressParams& params);

    struct Line {
        QLabel* text;
        QProgressBar* bar;
    };
    std::vector<Line> m_lines;
    QPushButton* m_cancel = nullptr;
    MP_Callbacks m_callbacks{this};
};
