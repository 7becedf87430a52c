#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/BatchTools/Dates/CTimeStampPages.h"
#include "Products/Mirell/BatchTools/Files/ChangeFiles.h"
#include "Products/Mirell/BatchTools/Tools.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"

void AdjustDates(const BatchCall& call)
{
    QWidget* const owner = call.browser.GetFrameWnd();
    const QString title = orv::Str(4240, "Batch adjust dates");
    const CDirRefTable files = EachFileOnce(call.pictures);

    CBatchTimeStamp dates(GetBatchToolsKey());
    CMirellWizard wizard(owner, title, {560, 520});
    wizard.AddSideButton(MakeHelpButton(Topic::BatchDates));
    wizard.AddPage(new CTimeStampSourceDialog(dates, files));
    wizard.AddPage(new CTimeStampDestinationDialog(dates, files));
    if (wizard.exec() != QDialog::Accepted)
        return;
    if (dates.isRemembered)
        dates.SaveSettings();

    FileChangeJob job{.title = orv::Str(4259, "Changing the dates"), .files = files};
    if (dates.mode == CBatchTimeStamp::NewStart || dates.mode == CBatchTimeStamp::Offset)
        job.look = [&](const DirEntryRefCountPtr& file) { dates.Look(*file); };
    job.change = [&](const DirEntryRefCountPtr& file, int) {
        const orv::Result<> changed = dates.Change(file);
        return changed ? QStringList() : QStringList(QString::fromStdString(changed.error().message));
    };
    const BatchReport report = ChangeFiles(owner, job);
    call.changes = report.changes;
    ShowBatchLog(owner, report, title, {dates.hidesLog, [&](bool isHidden) { dates.RememberLog(isHidden); }});
}
