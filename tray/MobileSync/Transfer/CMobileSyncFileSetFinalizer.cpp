#include "tray/MobileSync/Transfer/CMobileSyncFileSetFinalizer.h"

#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

using orv::CFolderHandle;
using orv::GetFileNamePart;
using orv::GetParentPath;
using Missing = CFolderHandle::Missing;

namespace {

std::mutex s_lock; // two sets must not choose the same name

} // namespace

CMobileSyncFileSetFinalizer::CMobileSyncFileSetFinalizer(CMobileSyncFileSet& set)
    : m_set(set)
    , m_incoming(*set.m_incoming)
{
}

SyncCode CMobileSyncFileSetFinalizer::Finalize(std::map<uint32_t, CollisionOutcome>& collisions)
{
    if (const SyncCode code = WriteOut(); code != SyncCode::Success)
        return code;

    const std::lock_guard guard(s_lock);
    auto root = m_incoming.OpenSyncFolder();
    auto folder = m_incoming.Open();
    if (!root || !folder)
        return SyncCode::MovingTempFile;
    m_root = std::move(*root);
    m_folder = std::move(*folder);

    if (const SyncCode code = ChooseNumber(collisions); code != SyncCode::Success)
        return code;
    if (m_isSkipped) {
        m_set.Skip();
        return SyncCode::Success;
    }
    CSetPlacement placement(m_incoming.SyncFolder(), *m_root, *m_folder);
    if (const orv::Result<> done = placement.Run(GetPlaces(m_number)); !done) {
        m_incoming.Failed(done.error());
        return SyncCode::MovingTempFile;
    }

    const std::lock_guard own(m_set.m_lock);
    for (auto& [number, file] : m_set.m_files) {
        file.finalWays = file.name.GetTargets(m_number);
        file.temporary.clear();
        if (m_number)
            collisions[number] = {CollisionOutcome::Renamed,
                QString::fromStdString(orv::ToFileBytes(GetFileNamePart(file.finalWays.first())))};
        else if (std::ranges::any_of(file.finalWays, [&](const QString& way) { return placement.HasReplaced(way); }))
            collisions[number] = {CollisionOutcome::Overwritten};
    }
    m_set.m_isFinalised = true;
    return SyncCode::Success;
}

// Not under the lock: others needn't wait for this.
SyncCode CMobileSyncFileSetFinalizer::WriteOut() const
{
    for (const auto& [number, data] : m_set.m_files) {
        const auto file = m_incoming.OpenFile(data.temporary);
        const orv::FileTime date
            = data.first.modified == orv::FileTime::None ? data.first.created : data.first.modified;
        const timespec times[] = {{0, UTIME_OMIT}, ToTimespec(date)};
        if (file && date != orv::FileTime::None)
            futimens((*file)->handle(), times);
        if (!file || fsync((*file)->handle()) != 0) {
            m_incoming.Failed(file ? orv::Error{strerror(errno), errno} : file.error());
            return SyncCode::WritingFile;
        }
    }
    return SyncCode::Success;
}

// ---- which names

std::vector<CSetPlacement::File> CMobileSyncFileSetFinalizer::GetPlaces(int number) const
{
    std::vector<CSetPlacement::File> places;
    for (const auto& [fileNum, file] : m_set.m_files) {
        const QStringList targets = file.name.GetTargets(number);
        for (const QString& way : targets)
            places.push_back({file.temporary, way, way == targets.last()});
    }
    return places;
}

bool CMobileSyncFileSetFinalizer::IsThere(const QString& way) const
{
    const auto folder = m_root->OpenBelow(GetParentPath(way), Missing::Fail);
    return folder && orv::FileExists(folder->GetPath(GetFileNamePart(way)));
}

bool CMobileSyncFileSetFinalizer::IsThereWithSameBytes(const CSetPlacement::File& place) const
{
    const auto folder = m_root->OpenBelow(GetParentPath(place.way), Missing::Fail);
    return folder
        && orv::HaveSameContents(folder->GetPath(GetFileNamePart(place.way)), m_folder->GetPath(place.temporary));
}

SyncCode CMobileSyncFileSetFinalizer::ChooseNumber(std::map<uint32_t, CollisionOutcome>& collisions)
{
    const CollisionResolution resolution = m_set.m_resolution;
    for (;; ++m_number) {
        for (const auto& [fileNum, file] : m_set.m_files)
            if (file.name.Check(m_incoming.SyncFolder(), m_number) != SyncCode::Success)
                return SyncCode::PathTooLongToRename;
        const std::vector<CSetPlacement::File> places = GetPlaces(m_number);
        const bool isTaken
            = std::ranges::any_of(places, [this](const CSetPlacement::File& place) { return IsThere(place.way); });
        const auto takesOver = [this](const CSetPlacement::File& place) {
            return !FindSidecarsTakenOverBy(orv::PathCombine(m_incoming.SyncFolder(), place.way)).isEmpty();
        };
        if (isTaken ? resolution == CollisionResolution::Overwrite : std::ranges::none_of(places, takesOver))
            return SyncCode::Success;
        m_isSkipped = isTaken
            && (resolution == CollisionResolution::Skip
                || (resolution == CollisionResolution::Auto
                    && std::ranges::all_of(
                        places, [this](const CSetPlacement::File& place) { return IsThereWithSameBytes(place); })));
        if (!m_isSkipped)
            continue;
        for (const auto& [fileNum, file] : m_set.m_files)
            collisions[fileNum] = {CollisionOutcome::Skipped};
        return SyncCode::Success;
    }
}
