#include "Common/PImage/CDIB.h"
#include "Common/PImage/Convert.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/BatchTools/Exposure/CFilterDialog.h"
#include "Products/Mirell/BatchTools/Tools.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

// Places in a colour table can't be made brighter.
orv::CDIBPtr WithoutPalette(const orv::CDIBPtr& pixels)
{
    if (pixels->GetBitCount() > 16 || pixels->GetPixelFormat() == orv::FormatGray8
        || pixels->GetPixelFormat() == orv::FormatGray16)
        return pixels;
    return orv::IP_ConvertPixelFormat(pixels, pixels->IsGrayscale() ? orv::FormatGray8 : orv::FormatBGR24);
}

} // namespace

void ChangeExposure(const BatchCall& call)
{
    BatchSaving saving(GetBatchToolsKey(),
        {u"EXPOSUREBatchFilter"_s, u"BatchFilter"_s, u"EXPOSUREBatchFilterEncoderParams"_s, u"_exposure"_s});
    CFilterDialog dialog(call.browser.GetFrameWnd(), Str(4082, "Exposure"), "EXPOSURE", saving, call.pictures);
    if (dialog.exec() != QDialog::Accepted)
        return;
    saving.Save();

    BatchJob job = saving.MakeJob(call.pictures);
    job.plan
        = [saving, choices = dialog.GetChoices()](const BatchSource& source) -> orv::Result<std::vector<BatchOutput>> {
        const FilterChoice& choice = choices[size_t(source.index)];
        if (choice.isSkipped)
            return std::vector<BatchOutput>();
        auto output = saving.MakeOutput(source);
        if (!output)
            return orv::Failure(output.error().message);
        const auto change = [choice](BatchPicture& picture, const orv::Progress& progress) -> orv::Result<> {
            picture.pixels = choice.page->Apply(choice.values, WithoutPalette(picture.pixels), progress);
            if (picture.pixels.IsEmpty())
                return orv::Failure(Str(4047, "The exposure of pictures with this colour depth").toStdString());
            return {};
        };
        output->steps = {{Str(4078, "Exposure"), change}};
        return std::vector{*std::move(output)};
    };
    RunPictureBatch(call, Str(4079, "Changing the exposure"), saving, job);
}
