#include "tray/MobileSync/Transfer/CMobileSyncFileSetFinalizer.h"

#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SyncFolder.h"
#include "Common/Platform/Trash.h"
#include "Common/Utils/PathUtils.h"

#include <QUuid>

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

// Into a folder that is a disk of its own, too.
orv::Result<> Move(const QString& from, const QString& to)
{
    orv::Result<> moved = orv::RenameFile(from, to);
    if (moved || moved.error().code != EXDEV)
        return moved;
    moved = orv::CopyFile(from, to);
    if (moved)
        static_cast<void>(orv::DeleteFile(from));
    return moved;
}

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
    const std::vector<Place> places = GetPlaces(m_number);
    orv::Result<> done = PutAside(places);
    for (size_t i = 0; done && i < places.size(); ++i)
        done = PutInPlace(places[i]);
    QStringList folders;
    for (const Place& place : m_placed)
        folders.append(GetParentPath(place.way));
    for (const QString& created : m_created) // their names stand in those above
        folders.append(GetParentPath(created));
    folders.removeDuplicates();
    for (const QString& way : folders)
        if (const auto parent = m_root->OpenBelow(way, Missing::Fail); done && parent)
            done = orv::SyncFolder(parent->GetPath());
    if (done)
        done = TrashOldFiles();
    if (!done) {
        GoBack();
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
        else if (std::ranges::any_of(file.finalWays, [this](const QString& way) { return m_replaced.contains(way); }))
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

std::vector<CMobileSyncFileSetFinalizer::Place> CMobileSyncFileSetFinalizer::GetPlaces(int number) const
{
    std::vector<Place> places;
    for (const auto& [fileNum, file] : m_set.m_files) {
        const QStringList targets = file.name.GetTargets(number);
        for (const QString& way : targets)
            places.push_back({fileNum, file.temporary, way, way == targets.last()});
    }
    return places;
}

bool CMobileSyncFileSetFinalizer::IsThere(const QString& way) const
{
    const auto folder = m_root->OpenBelow(GetParentPath(way), Missing::Fail);
    return folder && orv::FileExists(folder->GetPath(GetFileNamePart(way)));
}

bool CMobileSyncFileSetFinalizer::IsThereWithSameBytes(const Place& place) const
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
        const std::vector<Place> places = GetPlaces(m_number);
        const bool isTaken = std::ranges::any_of(places, [this](const Place& place) { return IsThere(place.way); });
        if (!isTaken || resolution == CollisionResolution::Overwrite)
            return SyncCode::Success;
        m_isSkipped = resolution == CollisionResolution::Skip
            || (resolution == CollisionResolution::Auto
                && std::ranges::all_of(places, [this](const Place& place) { return IsThereWithSameBytes(place); }));
        if (!m_isSkipped)
            continue;
        for (const auto& [fileNum, file] : m_set.m_files)
            collisions[fileNum] = {CollisionOutcome::Skipped};
        return SyncCode::Success;
    }
}

// ---- into their places, and back

orv::Result<> CMobileSyncFileSetFinalizer::PutAside(const std::vector<Place>& places)
{
    const QString root = m_incoming.SyncFolder();
    for (const Place& place : places) {
        if (!IsThere(place.way))
            continue;
        m_old.append(place.way);
        m_replaced.insert(place.way);
        for (const RelatedPath& related : FindRelatedPaths(orv::PathCombine(root, place.way)))
            if (!related.isShared)
                m_old.append(related.path.mid(root.size() + 1));
    }
    m_old.removeDuplicates();
    if (m_old.isEmpty())
        return {};

    m_aside = QUuid::createUuid().toString(QUuid::WithoutBraces);
    QStringList moved;
    orv::Result<> done;
    for (const QString& way : m_old) {
        const auto from = m_root->OpenBelow(GetParentPath(way), Missing::Fail);
        const auto to = m_folder->OpenBelow(orv::PathCombine(m_aside, GetParentPath(way)), Missing::Create);
        if (!from || !to)
            done = tl::unexpected((from ? to : from).error());
        else if (const QString path = from->GetPath(GetFileNamePart(way)); orv::IsFolder(path))
            done = orv::Failure("a folder has the name of a file that is replaced", EISDIR);
        else
            done = Move(path, to->GetPath(GetFileNamePart(way)));
        if (!done)
            break;
        moved.append(way);
    }
    m_old = moved;
    return done;
}

orv::Result<> CMobileSyncFileSetFinalizer::PutInPlace(const Place& place)
{
    const auto folder = m_root->OpenBelow(GetParentPath(place.way), Missing::Create, &m_created);
    if (!folder)
        return tl::unexpected(folder.error());
    const QString from = m_folder->GetPath(place.temporary), to = folder->GetPath(GetFileNamePart(place.way));
    const orv::Result<> done = place.isLast ? Move(from, to) : orv::CopyFile(from, to);
    if (done)
        m_placed.push_back(place);
    return done;
}

orv::Result<> CMobileSyncFileSetFinalizer::TrashOldFiles()
{
    while (!m_old.isEmpty()) {
        const QString& way = m_old.last();
        const auto aside = m_folder->OpenBelow(orv::PathCombine(m_aside, GetParentPath(way)), Missing::Fail);
        if (!aside)
            return tl::unexpected(aside.error());
        if (auto trashed
            = orv::MoveToTrashAs(aside->GetPath(GetFileNamePart(way)), orv::PathCombine(m_incoming.SyncFolder(), way));
            !trashed)
            return trashed;
        m_old.removeLast();
    }
    if (!m_aside.isEmpty())
        static_cast<void>(orv::DeleteFolderTree(m_folder->GetPath(m_aside))); // empty folders
    return {};
}

// The new ones become incomplete again, so that the phone may repeat its last chunk; the old ones get their places
// back.
void CMobileSyncFileSetFinalizer::GoBack()
{
    for (const Place& place : m_placed)
        if (const auto folder = m_root->OpenBelow(GetParentPath(place.way), Missing::Fail)) {
            const QString path = folder->GetPath(GetFileNamePart(place.way));
            static_cast<void>(place.isLast ? Move(path, m_folder->GetPath(place.temporary)) : orv::DeleteFile(path));
        }
    for (const QString& way : m_old) {
        const auto from = m_folder->OpenBelow(orv::PathCombine(m_aside, GetParentPath(way)), Missing::Fail);
        const auto to = m_root->OpenBelow(GetParentPath(way), Missing::Create);
        if (from && to) // else it waits there, and comes back at the next start
            static_cast<void>(Move(from->GetPath(GetFileNamePart(way)), to->GetPath(GetFileNamePart(way))));
    }
    while (!m_created.isEmpty()) {
        const QString way = m_created.takeLast();
        if (const auto above = m_root->OpenBelow(GetParentPath(way), Missing::Fail))
            static_cast<void>(orv::DeleteEmptyFolder(above->GetPath(GetFileNamePart(way))));
    }
}
