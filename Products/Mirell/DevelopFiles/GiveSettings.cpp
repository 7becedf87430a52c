#include "Products/Mirell/DevelopFiles/GiveSettings.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Batch/Dialogs/RunBatchWithProgress.h"
#include "Products/Mirell/Batch/Pipeline/BatchJob.h"

#include <atomic>
#include <cerrno>
#include <semaphore>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// Developing takes all cores by itself, and hundreds of megabytes. A second one decodes and saves meanwhile.
constexpr int MostDeveloped = 2, MostStored = 4;

// Nothing: the person has called it off.
std::optional<bool> IsAnyEdited(QWidget* owner, const CDirRefTable& pictures)
{
    bool isAny = false;
    const auto look = [&](MP_Callbacks& progress) {
        for (int i = 0; i < pictures.GetCount() && !isAny && !progress.IsCancelled(); ++i) {
            progress.SetPos(i, pictures.GetCount());
            isAny = CImageProxyUtil::HasEdits(*pictures[i]);
        }
        return true;
    };
    const auto looked
        = CMirellMarqueeProgressDialog::Run(owner, {.title = Str(133001, "Looking at the files"), .work = look});
    if (looked == ORV_ProgressMarqueeResult::Cancelled)
        return std::nullopt;
    return looked == ORV_ProgressMarqueeResult::Failed || isAny;
}

void DevelopLater(const DirEntryRefCountPtr& picture)
{
    if (auto* const engine = CBackgroundEngine::Instance(); engine && !picture->CanSave())
        engine->AddRIPGenerationTask(picture);
}

} // namespace

QStringList GetUnmarkedSnapshots(const IDirEntry& picture)
{
    QStringList snapshots = picture.GetSnapshots(LoadMode::File);
    for (QString& snapshot : snapshots)
        if (snapshot.startsWith(u'>'))
            snapshot.remove(0, 1);
    return snapshots;
}

BatchReport ChangeSettings(QWidget* owner, const SettingsWork& work)
{
    const int count = work.pictures.GetCount();
    std::vector<std::optional<Result<>>> results(static_cast<size_t>(count)); // nothing: not reached
    std::array<std::mutex, 61> sidecars; // a.CR2 and a.dng have one; each guards those whose hash leads to it
    std::counting_semaphore<> mayDevelop(MostDeveloped);
    std::atomic<int> next = 0, done = 0;
    const auto run = [&](IBatchHost& host) {
        const auto goesOn = [&host](int, int) { return !host.IsCancelled(); };
        const auto changeOne = [&](const DirEntryRefCountPtr& picture) {
            const std::lock_guard lock(sidecars[qHash(SidecarPathFor(picture->GetPath())) % sidecars.size()]);
            const CPictureTurn turn(picture); // it may just be turned, which changes its settings, too
            if (!picture->CanSave())
                return work.change(picture, goesOn);
            mayDevelop.acquire();
            const CBackgroundEngine::CHold alone; // waits for who may be at this very picture
            auto changed
                = host.IsCancelled() ? Result<>(Failure("cancelled", ECANCELED)) : work.change(picture, goesOn);
            mayDevelop.release();
            return changed;
        };
        OnSeveralThreads(std::min(MostStored, count), [&] {
            for (int i = next++; i < count && !host.IsCancelled(); i = next++) {
                host.OnProgress(done, count, work.pictures[i]->GetPath());
                auto changed = changeOne(work.pictures[i]);
                if (changed || changed.error().code != ECANCELED)
                    results[static_cast<size_t>(i)] = std::move(changed);
                host.OnProgress(++done, count, work.pictures[i]->GetPath());
            }
        });
        return BatchReport{.wasCancelled = host.IsCancelled()};
    };
    const CBackgroundEngine::CHold held;
    BatchReport report = RunWithProgress(owner, work.title, run);
    for (int i = 0; i < count; ++i)
        if (const auto& result = results[static_cast<size_t>(i)]; result && *result)
            report.changes.changed.Add(work.pictures[i]);
        else if (result)
            report.log.push_back(
                {result->error().code == BatchSkips ? BatchLogLine::Result::Skipped : BatchLogLine::Result::Failed,
                    work.pictures[i]->GetPath(), work.title, QString::fromStdString(result->error().message)});
    return report;
}

BatchReport GiveSettings(QWidget* owner, const QString& title, const CDirRefTable& pictures, const GivenSettings& given)
{
    const std::optional<bool> isAnyEdited = IsAnyEdited(owner, pictures);
    if (!isAnyEdited)
        return {.wasCancelled = true};
    if (*isAnyEdited
        && MirellMessageBox(owner,
               pictures.GetCount() == 1
                   ? Str(22581, "This picture was edited before. Pasting the settings replaces these edits. Continue?")
                   : Str(22003,
                       "Some of the selected pictures were edited before. Pasting the settings replaces these edits. "
                       "Continue?"),
               MessageButtons::OkCancel, MessageIcon::Warning,
               {.action = Str(301022, "Replace the edits"), .title = title, .defaultAnswer = MessageAnswer::Cancel})
            != MessageAnswer::Ok)
        return {.wasCancelled = true};
    GivenSettings taken = given;
    if (!given.areOwn && pictures.GetCount() > 1) // rescued settings and older presets have the red eyes of one picture
        taken.groups = taken.groups & ~DevelopGroupSelection{DevelopGroup::RedEye};
    const auto give = [&taken](const DirEntryRefCountPtr& picture, const Progress& progress) -> Result<> {
        if (taken.areOwn && CImageProxyUtil::ShowsSettings(*picture))
            return {};
        if (taken.areOwn && CImageProxyUtil::GetSettings(*picture).isEmpty())
            return Failure(Str(301032, "“%1” has no develop settings that can be read.")
                               .arg(picture->GetDisplayName())
                               .toStdString(),
                BatchSkips);
        const Result<MergedSettings> merged = MergeSettings(picture, taken);
        if (!merged)
            return tl::unexpected(merged.error());
        if (!merged->isNew && CImageProxyUtil::ShowsSettings(*picture))
            return {};
        auto stored = CImageProxyUtil::Store(picture,
            {.settings = merged->text,
                .snapshots = GetUnmarkedSnapshots(*picture),
                .variant = Development::Variant::Later,
                .isAnnounced = picture->CanSave()},
            progress);
        if (stored && !merged->text.isEmpty())
            DevelopLater(picture);
        return stored;
    };
    return ChangeSettings(owner, {title, pictures, give});
}

BatchReport TakeSettingsBack(QWidget* owner, const CDirRefTable& pictures)
{
    const QString title = Str(301023, "Reset develop settings");
    const QString question = pictures.GetCount() == 1
        ? Str(301024, "Reset the develop settings of “%1”?").arg(pictures[0]->GetDisplayName())
        : Str(301025, "Reset the develop settings of %1 pictures?")
              .arg(orv::FormatNumberForLocale(pictures.GetCount()));
    if (MirellMessageBox(owner, question + u' ' + Str(301026, "The snapshots stay."), MessageButtons::OkCancel,
            MessageIcon::Warning,
            {.action = Str(301027, "Reset"), .title = title, .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return {.wasCancelled = true};
    const auto takeBack = [](const DirEntryRefCountPtr& picture, const Progress& progress) -> Result<> {
        if (CImageProxyUtil::GetSettings(*picture).isEmpty() && !CImageProxyUtil::HasLostOriginal(*picture))
            return {};
        if (CImageProxyUtil::HasEdits(*picture))
            return Failure(
                Str(301028, "“%1” was changed in Edit or another program since. “Restore the original” brings it back.")
                    .arg(picture->GetDisplayName())
                    .toStdString());
        if (auto* const engine = CBackgroundEngine::Instance())
            engine->CancelTask(engine->GetTaskId(picture));
        return CImageProxyUtil::Store(
            picture, {.snapshots = GetUnmarkedSnapshots(*picture), .isAnnounced = picture->CanSave()}, progress);
    };
    return ChangeSettings(owner, {title, pictures, takeBack});
}
