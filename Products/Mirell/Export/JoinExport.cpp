#include "Common/Settings/CColorMgtOptions.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Export/CExport.h"
#include "Products/Mirell/Export/CExportDlg.h"
#include "Products/Mirell/Export/ColourTest.h"
#include "Products/Mirell/Export/Commands.h"
#include "Products/Mirell/Export/ExportOpenPicture.h"
#include "Products/Mirell/Export/LensReport.h"
#include "Products/Mirell/SubModes/IViewerHost.h"

namespace {

void AskAndExport(const BatchCall& call)
{
    auto* const view = dynamic_cast<IViewerHost*>(&call.browser);
    if (view && ExportFromView(*view, call.pictures[0]))
        return;
    const int page = view ? GetShownPage(*view) : 0;
    QWidget* const owner = call.browser.GetFrameWnd();
    CExportDlg dialog(owner, {.pictureCount = call.pictures.GetCount(), .example = &*call.pictures[0]});
    if (dialog.exec() != QDialog::Accepted)
        return;
    CExport job(call.pictures, dialog.GetExportSettings());
    job.SetPage(page);
    job.SetInputProfile(call.browser.GetOptions()->Get<orv::CColorMgtOptions>()->GetInputProfile());
    call.changes = job.PerformExport(owner, *call.browser.GetDataManager());
}

} // namespace

void JoinExport()
{
    AddBatchTool({Cmd::TestColourProfiles, 0, BatchTakes::Images, TestColourProfiles});
    AddBatchTool({Cmd::ReportLensData, 0, BatchTakes::Images, ReportLensData});
    JoinExportOfOpenPictures();
    AddBatchTool({Cmd::Export, Cmd::Export, BatchTakes::Images, AskAndExport});
}
