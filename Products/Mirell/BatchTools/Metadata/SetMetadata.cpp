#include "Common/Settings/CBrowserOptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/BatchTools/Files/ChangeFiles.h"
#include "Products/Mirell/BatchTools/Metadata/CBatchSetMetadataDialog.h"
#include "Products/Mirell/BatchTools/Metadata/CMetadataRun.h"
#include "Products/Mirell/BatchTools/Tools.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/Unfinished/CUnfinishedWork.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/Start/EndSignals.h"

using orv::Str;

namespace {

class CUnfinishedMetadata final : public CUnfinishedWork {
public:
    explicit CUnfinishedMetadata(IApplication& application)
        : CUnfinishedWork(application, Resume)
    {
    }

private:
    static std::optional<Outcome> Resume(CDataManager& dataManager, const orv::CThreadStore::CQuitThread& quit)
    {
        const auto leftOut = CMetadataRun(dataManager).Resume([&] { return quit.IsQuitRequested(); });
        if (!leftOut)
            return {};
        return Outcome{leftOut->isEmpty() ? Str(260009, "“Metadata” was interrupted. It is finished now.")
                                          : Str(260021, "“Metadata” was interrupted. It is over, but"),
            *leftOut};
    }
};

} // namespace

void JoinUnfinishedMetadata()
{
    AddService<CUnfinishedMetadata>(ServiceStart::BeforeWindows);
}

void SetMetadata(const BatchCall& call)
{
    QWidget* const owner = call.browser.GetFrameWnd();
    CDataManager& data = *call.browser.GetDataManager();
    const auto wait
        = [&](MP_Callbacks& progress) { return CMetadataRun(data).TakeTurn([&] { return progress.IsCancelled(); }); };
    if (CMirellMarqueeProgressDialog::Run(owner,
            {.title = Str(4207, "Metadata"),
                .text = Str(260008, "“Metadata” was interrupted. The other files get their new values first."),
                .work = wait})
        != ORV_ProgressMarqueeResult::Succeeded)
        return;

    CBatchSetMetadata settings(GetBatchToolsKey());
    settings.placeholders = PlaceholderStyle(*call.browser.GetOptions()->Get<orv::CBrowserOptions>().Lock());
    const CDirRefTable files = EachFileOnce(call.pictures);
    const bool isWanted = CBatchSetMetadataDialog(owner, settings, files, data).exec() == QDialog::Accepted;
    settings.SaveLastUsed(isWanted);
    if (!isWanted)
        return;

    CMetadataRun run(data);
    FileChangeJob job{.title = Str(4226, "Setting the metadata"), .files = files};
    job.begin = [&](MP_Callbacks& progress) {
        progress.SetText(Str(123004, "Reading the pictures"));
        run.Begin(
            files, settings, [&] { return progress.IsCancelled(); }, [&] { progress.SetNoted(); });
        return orv::Result<>();
    };
    job.change = [&](const DirEntryRefCountPtr& file, int index) { return run.Change(file, index); };
    const BatchReport report = ChangeFiles(owner, job);
    // Who ends the session doesn't see which files are left: they get their values at the next start.
    if (!report.wasCancelled || !AreDialogsDismissed())
        run.End();
    call.changes = report.changes;
    call.changes.hasNewCategories = run.HasNewCategories();
    ShowBatchLog(owner, report, Str(4207, "Metadata"),
        {settings.hidesLog, [&](bool isHidden) { settings.RememberLog(isHidden); }});
}
