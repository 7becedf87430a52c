#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchPresets.h"
#include "Products/Mirell/Batch/BatchTools.h"
#include "Products/Mirell/Batch/Commands.h"
#include "Products/Mirell/Batch/Convert/CBatchConvertFileDlg.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"

using orv::CBatchOperationsOptions;
using orv::Str;

namespace {

void RunConvert(const BatchCall& call, const CBatchFileConvertParams& params)
{
    RunBatchJob(call, params.MakeJob(call.pictures), Str(32932, "Convert file format"),
        &CBatchOperationsOptions::dontShowConvertErrorLog);
}

void AskAndConvert(const BatchCall& call)
{
    CBatchFileConvertParams params;
    if (CBatchConvertFileDlg(call.browser.GetFrameWnd(), call.pictures.GetCount(), params).exec() == QDialog::Accepted)
        RunConvert(call, params);
}

} // namespace

void JoinConvert()
{
    AddBatchTool({Cmd::ConvertFormat, Cmd::ConvertPicture, BatchTakes::Images, AskAndConvert});
    AddBatchPresets<CBatchFileConvertParams>(
        {orv::CORVPreset::PRESET_BATCH_CONVERT, QStringLiteral("BatchFileConvert"),
            {orv::PresetFrame::Manage, orv::PresetFrame::View}, [] { return Str(41034, "Convert format"); }},
        BatchTakes::Images, RunConvert);
}
