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

#include "Common/ThemeLib/Controls/CMirellGenericProgress.h"

enum class ORV_ProgressMarqueeResult { Failed, Succeeded, Cancelled };

using MP_Callbacks = CMirellGenericProgress; // what the work may tell and ask, on its own thread

struct MarqueeProgressParams {
    QString title = {}, text = {};
    std::function<bool(MP_Callbacks&)> work = {}; // false: it failed, and has said why
    bool hasSecondLine = false;
    bool canCancel = true;
    int showDelayMs = 500;
    bool letsType = false; // what is typed and clicked meanwhile isn't lost; see CTypingAhead
};

// Runs work that may throw, and answers for the person why it couldn't be finished. Empty: it was.
[[nodiscard]] QString FinishOrExplain(const std::function<void()>& work);

class CMirellMarqueeProgressDialog {
public:
    // Cancel asks the work to stop, and waits for it. What the work throws is reported, and it has failed.
    static ORV_ProgressMarqueeResult Run(QWidget* owner, const MarqueeProgressParams& params);
};
