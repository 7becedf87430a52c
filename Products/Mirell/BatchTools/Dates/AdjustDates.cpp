#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/BatchTools/Dates/CDateRun.h"
#include "Products/Mirell/BatchTools/Dates/CTimeStampPages.h"
#include "Products/Mirell/BatchTools/Files/ChangeFiles.h"
#include "Products/Mirell/BatchTools/Tools.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/Unfinished/CUnfinishedWork.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/Start/EndSignals.h"

using orv::Str;

namespace {

class CUnfinishedDates final : public CUnfinishedWork {
public:
    explicit CUnfinishedDates(IApplication& application)
        : CUnfinishedWork(application, Resume)
    {
    }

private:
    static std::optional<Outcome> Resume(CDataManager& dataManager, const orv::CThreadStore::CQuitThread& quit)
    {
        CBatchTimeStamp dates(GetBatchToolsKey());
        const auto leftOut = CDateRun(dataManager, dates).Resume([&] { return quit.IsQuitRequested(); });
        if (!leftOut)
            return {};
        return Outcome{leftOut->isEmpty()
                ? Str(260005, "A change of dates that was interrupted is finished. All files have their new dates now.")
                : Str(260006, "A change of dates that was interrupted is over, but"),
            *leftOut};
    }
};

} // namespace

void JoinUnfinishedDates()
{
    AddService<CUnfinishedDates>(ServiceStart::BeforeWindows);
}

void AdjustDates(const BatchCall& call)
{
    QWidget* const owner = call.browser.GetFrameWnd();
    const QString title = Str(4240, "Adjust dates");
    const CDirRefTable files = EachFileOnce(call.pictures);

    CBatchTimeStamp dates(GetBatchToolsKey());
    CDataManager& data = *call.browser.GetDataManager();
    const auto wait = [&](MP_Callbacks& progress) {
        return CDateRun(data, dates).TakeTurn([&] { return progress.IsCancelled(); });
    };
    if (CMirellMarqueeProgressDialog::Run(owner,
            {.title = title,
                .text = Str(260004, "A change of dates was interrupted. The other files get their new dates first."),
                .work = wait})
        != ORV_ProgressMarqueeResult::Succeeded)
        return;

    CMirellWizard wizard(owner, title, {560, 520});
    wizard.AddSideButton(MakeHelpButton(Topic::BatchDates));
    wizard.AddPage(new CTimeStampSourceDialog(dates, files));
    wizard.AddPage(new CTimeStampDestinationDialog(dates, files));
    if (wizard.exec() != QDialog::Accepted)
        return;
    if (dates.isRemembered)
        dates.SaveSettings();

    CDateRun run(data, dates);
    FileChangeJob job{.title = Str(4259, "Changing the dates"), .files = files};
    job.begin = [&](MP_Callbacks& progress) {
        progress.SetText(Str(123004, "Reading the pictures"));
        return run.Begin(
            files, [&] { return progress.IsCancelled(); }, [&] { progress.SetNoted(); });
    };
    job.change = [&](const DirEntryRefCountPtr& file, int) {
        const orv::Result<> changed = run.Change(file);
        return changed ? QStringList() : QStringList(QString::fromStdString(changed.error().message));
    };
    const BatchReport report = ChangeFiles(owner, job);
    // Who ends the session doesn't see which files are left: they get their dates at the next start.
    if (!report.wasCancelled || !AreDialogsDismissed())
        run.End();
    call.changes = report.changes;
    if (!call.isInView)
        call.browser.Refresh(); // the list may be sorted by these dates
    ShowBatchLog(owner, report, title, {dates.hidesLog, [&](bool isHidden) { dates.RememberLog(isHidden); }});
}
