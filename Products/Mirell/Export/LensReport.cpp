#include "Products/Mirell/Export/LensReport.h"

#include "Common/PImage/Develop/Raw/RAWRenderSettings.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"

using orv::Str;

namespace {

BatchLogLine Describe(const QString& path)
{
    constexpr int Small = 64; // what the file says comes with any size
    orv::DecodeParams params;
    params.rawForDevelop = true;
    params.width = params.height = Small;
    orv::Image image(path);
    BatchLogLine line{.result = BatchLogLine::Result::Notice, .source = path};
    if (!image.CanOpen() || (image.IsRAW() && !image.Decode(params))) {
        line.result = BatchLogLine::Result::Failed;
        line.message = Str(41271, "The picture can't be opened.");
        return line;
    }
    const auto raw = image.GetRAWRenderParams();
    const std::vector<orv::LensWarp::Plane> planes
        = raw ? raw->params.m_warp.planes : std::vector<orv::LensWarp::Plane>();
    const orv::LensWarp::Plane straight;
    const auto tell = [&](auto orv::LensWarp::Plane::*values) {
        const bool isBent
            = std::ranges::any_of(planes, [&](const auto& plane) { return plane.*values != straight.*values; });
        return isBent ? Str(18162, "Yes") : Str(18163, "No");
    };
    line.message = Str(133114, "Radial: %1, tangential: %2")
                       .arg(tell(&orv::LensWarp::Plane::radial), tell(&orv::LensWarp::Plane::tangential));
    return line;
}

} // namespace

void ReportLensData(const BatchCall& call)
{
    const QString title = Str(133113, "Lens corrections in DNG files");
    QWidget* const owner = call.browser.GetFrameWnd();
    const BatchReport report = RunWithProgress(owner, title, [&call](IBatchHost& host) {
        BatchReport found;
        const int count = call.pictures.GetCount();
        for (int i = 0; i < count && !host.IsCancelled(); ++i) {
            const QString path = call.pictures[i]->GetPath();
            host.OnProgress(i, count, path);
            found.log.push_back(Describe(path));
        }
        return found;
    });
    ShowBatchLog(owner, report, title);
}
