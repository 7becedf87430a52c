#include "Products/Mirell/Batch/BatchTools.h"

#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"

void RunBatchJob(const BatchCall& call, const BatchJob& job, const QString& title,
    orv::Option<bool> orv::CBatchOperationsOptions::*hidesLog)
{
    QWidget* const owner = call.browser.GetFrameWnd();
    BatchReport report = RunBatchWithProgress(owner, title, *call.browser.GetDataManager(), job);
    NameLeftOut(call.leftOut, report);
    call.changes = report.changes;
    const auto options = call.browser.GetOptions()->Get<orv::CBatchOperationsOptions>();
    const bool isHidden = (*options.Lock()).*hidesLog;
    ShowBatchLog(owner, report, title, {isHidden, [&](bool hides) { (*options.Lock()).*hidesLog = hides; }});
}
