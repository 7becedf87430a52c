#include "Common/Settings/CBrowserOptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/BatchTools/Files/ChangeFiles.h"
#include "Products/Mirell/BatchTools/Metadata/CApplyContext.h"
#include "Products/Mirell/BatchTools/Metadata/CBatchSetMetadataDialog.h"
#include "Products/Mirell/BatchTools/Tools.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"

void SetMetadata(const BatchCall& call)
{
    QWidget* const owner = call.browser.GetFrameWnd();
    CDataManager& data = *call.browser.GetDataManager();
    CBatchSetMetadata settings(GetBatchToolsKey());
    settings.placeholders = PlaceholderStyle(*call.browser.GetOptions()->Get<orv::CBrowserOptions>().Lock());
    const CDirRefTable files = EachFileOnce(call.pictures);
    const bool isWanted = CBatchSetMetadataDialog(owner, settings, files, data).exec() == QDialog::Accepted;
    settings.SaveLastUsed(isWanted);
    if (!isWanted)
        return;

    std::optional<CCategoryFinder> categories;
    std::once_flag areListed; // on the first worker: the catalog may take its time
    CSharedSidecars sidecars(files);
    const BatchReport report = ChangeFiles(owner,
        {.title = orv::Str(4226, "Setting the metadata"),
            .files = files,
            .look = [&](const DirEntryRefCountPtr& file) { sidecars.Look(file); },
            .change =
                [&](const DirEntryRefCountPtr& file, int index) {
                    std::call_once(areListed, [&] { categories.emplace(data); });
                    return CApplyContext(file, settings, settings.startNumber + index, sidecars.Find(file))
                        .Apply(*categories);
                }});
    call.changes = report.changes;
    call.changes.hasNewCategories = categories && categories->HasAdded();
    ShowBatchLog(owner, report, orv::Str(4207, "Metadata"),
        {settings.hidesLog, [&](bool isHidden) { settings.RememberLog(isHidden); }});
}
