#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchPresets.h"
#include "Products/Mirell/Batch/BatchTools.h"
#include "Products/Mirell/Batch/Commands.h"
#include "Products/Mirell/Batch/Resize/CBatchResizeFileDlg.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"

using orv::CBatchOperationsOptions;
using orv::Str;

namespace {

void RunResize(const BatchCall& call, const CBatchResizeParams& params)
{
    RunBatchJob(
        call, params.MakeJob(call.pictures), Str(41319, "Resize"), &CBatchOperationsOptions::dontShowResizeErrorLog);
}

void AskAndResize(const BatchCall& call)
{
    CBatchResizeParams params;
    if (CBatchResizeFileDlg(call.browser.GetFrameWnd(), call.pictures.GetCount(), params).exec() == QDialog::Accepted)
        RunResize(call, params);
}

} // namespace

void JoinResize()
{
    AddBatchTool({Cmd::ResizePictures, Cmd::ResizeThisPicture, BatchTakes::Encodable, AskAndResize});
    AddBatchPresets<CBatchResizeParams>(
        {orv::CORVPreset::PRESET_BATCH_RESIZE, QStringLiteral("Batch Resize"),
            {orv::PresetFrame::Manage, orv::PresetFrame::View}, [] { return Str(41240, "Resize"); }},
        BatchTakes::Encodable, RunResize);
}
