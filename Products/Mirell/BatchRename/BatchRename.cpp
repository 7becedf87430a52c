// Renaming many files: by the dialog, by a preset, and what a killed program has left.
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchPresets.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/BatchRename/Commands.h"
#include "Products/Mirell/BatchRename/Dialog/CBatchRenameFileDlg.h"
#include "Products/Mirell/BatchRename/Run/CRenameRun.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/Commands.h"
#include "Products/Mirell/FileOperations/Unfinished/CUnfinishedWork.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/Services.h"

using orv::Str;
using namespace Qt::StringLiterals;
using Params = CBatchFileRenameParams;

namespace {

// Fifty thousand names take longer than a window may wait. None: the chosen files have other names now.
std::shared_ptr<const CBatchFileRenameController> MakeController(const BatchCall& call)
{
    std::shared_ptr<const CBatchFileRenameController> files;
    const auto make = [&](MP_Callbacks&) {
        // What an earlier run has left comes first: later it would undo the new names.
        if (!CRenameRun(*call.browser.GetDataManager()).Resume())
            files = std::make_shared<CBatchFileRenameController>(call.pictures);
        return true;
    };
    QWidget* const owner = call.browser.GetFrameWnd();
    CMirellMarqueeProgressDialog::Run(owner, {.title = Str(41318, "Rename"), .work = make, .canCancel = false});
    if (!files) {
        call.browser.Refresh();
        MirellMessageBox(owner, Str(264008, "A renaming that was interrupted is over only now"));
    }
    return files;
}

void Run(const BatchCall& call, const CBatchFileRenameController& files, const Params& params)
{
    QWidget* const owner = call.browser.GetFrameWnd();
    const BatchReport report = RunWithProgress(owner, Str(41318, "Rename"),
        [&](IBatchHost& host) { return files.Run(*call.browser.GetDataManager(), params, host); });
    call.browser.Refresh(); // the files have other places in the list, also those that were renamed and went back
    const auto options = call.browser.GetOptions()->Get<orv::CBatchOperationsOptions>();
    ShowBatchLog(owner, report, Str(41101, "Rename files"),
        {options->dontShowRenameErrorLog, [options](bool isHidden) { options->dontShowRenameErrorLog = isHidden; }});
}

void AskAndRun(const BatchCall& call)
{
    const auto files = MakeController(call);
    if (!files)
        return;
    Params params;
    params.GetTemplate().pattern = files->GetDetected().pattern;
    if (CBatchRenameFileDlg(call.browser.GetFrameWnd(), files, params).exec() == QDialog::Accepted)
        Run(call, *files, params);
}

// Several files can't be renamed in the list.
class CRenameSeveral final : public IManageFeature {
public:
    explicit CRenameSeveral(IManageHost& host)
        : m_host(host)
    {
    }
    bool InterceptCommand(int id, CmdUI* ui) override
    {
        return id == Cmd::Rename && m_host.GetSelectionProperties(EntrySource::Selection).count > 1
            && m_host.GetFrameWnd()->OnCmdMsg(Cmd::BatchRename, ui);
    }

private:
    IManageHost& m_host;
};

class CUnfinishedRenaming final : public CUnfinishedWork {
public:
    explicit CUnfinishedRenaming(IApplication& application)
        : CUnfinishedWork(application, Resume)
    {
    }

private:
    static std::optional<Outcome> Resume(CDataManager& dataManager, const orv::CThreadStore::CQuitThread& /*quit*/)
    {
        const auto resumed = CRenameRun(dataManager).Resume();
        if (!resumed)
            return {};
        if (!resumed->leftOut.isEmpty())
            return Outcome{Str(264072, "A renaming that was interrupted is over, but"), resumed->leftOut};
        return Outcome{resumed->wasTakenBack ? Str(264070, "A renaming that was interrupted is taken back.")
                                             : Str(264071, "A renaming that was interrupted is finished.")};
    }
};

} // namespace

void JoinBatchRename()
{
    AddBatchTool({Cmd::BatchRename, Cmd::RenameThisFile, BatchTakes::Items, AskAndRun});
    AddBatchPresets<Params>(
        {orv::CORVPreset::PRESET_BATCH_RENAME, u"BatchFileRename"_s, {orv::PresetFrame::Manage, orv::PresetFrame::View},
            [] { return Str(41094, "Rename"); }},
        BatchTakes::Items, [](const BatchCall& call, const Params& params) {
            if (const auto files = MakeController(call))
                Run(call, *files, params);
        });
    AddManageFeature<CRenameSeveral>();
    AddService<CUnfinishedRenaming>(ServiceStart::BeforeWindows);
}
