#include "Products/Mirell/Embedding/ForEachFile.h"

#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileOperations/CImageProcessingErrorLog.h"

using orv::Str;

namespace {

constexpr int WorkerCount = 4; // more only wait for the disk

} // namespace

CDirRefTable ForEachFile(QWidget* owner, const FileWork& work)
{
    const int count = work.files.GetCount();
    std::vector<std::optional<orv::Result<>>> results(static_cast<size_t>(count)); // nothing: not reached
    const auto change = [&](MP_Callbacks& progress) {
        if (work.isNoted)
            progress.SetNoted();
        std::atomic<int> next = 0, done = 0;
        const auto run = [&] {
            for (int i = next++; i < count && !progress.IsCancelled(); i = next++) {
                progress.SetDetail(work.files[i]->GetDisplayName());
                results[static_cast<size_t>(i)] = work.change(work.files[i], i);
                progress.SetPos(++done, count);
                progress.SetText(Str(21593, "%1 of %2 files (%3%)")
                                     .arg(orv::FormatNumberForLocale(done), orv::FormatNumberForLocale(count))
                                     .arg(static_cast<int64_t>(done.load()) * 100 / count));
            }
        };
        orv::OnSeveralThreads(std::min(WorkerCount, count), run);
        return true;
    };
    CMirellMarqueeProgressDialog::Run(
        owner, {.title = work.title, .work = change, .hasSecondLine = true, .letsType = true});

    CDirRefTable reached;
    CImageProcessingErrorLog log;
    for (int i = 0; i < count; ++i)
        if (const auto& result = results[static_cast<size_t>(i)]) {
            reached.Add(work.files[i]);
            if (!*result)
                log.AddEntry({work.files[i]->GetDisplayName(), work.explain(result->error()), work.failure});
        }
    log.Show(owner, work.title);
    return reached;
}
