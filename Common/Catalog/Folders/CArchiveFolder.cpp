#include "Common/Catalog/Folders/CArchiveFolder.h"

#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"

#include <cerrno>
#include <cstring>

// Not of a damaged one: more may be in it than can be seen.
static bool RemovesAll(
    const QString& archive, const std::vector<orv::ContainedChange>& changes, const QString& folder = {})
{
    const auto removes
        = [](const orv::ContainedChange& change) { return change.kind == orv::ContainedChange::Kind::Remove; };
    const auto goes = [&](const auto& child) {
        const QString name = folder.isEmpty() ? child.name : orv::PathCombine(folder, child.name);
        return std::ranges::find(changes, name, &orv::ContainedChange::name) != changes.end()
            || (IsSpecialFolderName(child.name) && RemovesAll(archive, changes, name)); // goes with its files
    };
    const auto held = orv::CArchives::Get().List(folder.isEmpty() ? archive : orv::PathCombine(archive, folder));
    return held && !orv::CArchives::Get().IsDamaged(archive) && std::ranges::all_of(changes, removes)
        && std::ranges::all_of(*held, goes);
}

QString GetArchivePath(const IDirEntry& folder)
{
    return folder.IsArchive() ? folder.GetPath() : orv::CArchives::Get().FindArchiveOf(folder.GetPath());
}

bool CArchiveFolder::CanCreateFiles(const IDirEntry& folder, QString* error)
{
    const QString archive = GetArchivePath(folder);
    if (!orv::CArchives::CanWriteFormat(archive)) {
        if (error)
            *error = orv::Str(227010, "Only ZIP archives can be changed.");
        return false;
    }
    const DirEntryRefCountPtr holder = m_pDataManager->GetEntryForPath(orv::GetParentPath(archive));
    return holder && holder->CanCreateFiles(error); // the new archive is written beside the old one
}

DirEntryRefCountPtr CArchiveFolder::CreateFolder(const DirEntryRefCountPtr& folder, const QString& name, QString* error)
{
    const orv::ContainedChange change{orv::ContainedChange::Kind::AddFolder, name};
    if (const auto made = ChangeChildren(*folder, {&change, 1}, {}); !made) {
        if (error)
            *error = made.error().code > 0 ? QString::fromLocal8Bit(std::strerror(made.error().code))
                                           : QString::fromStdString(made.error().message);
        return {};
    }
    return m_pDataManager->GetEntryFactory().GetChildEntry(folder, name);
}

orv::Result<> CArchiveFolder::ChangeChildren(
    const IDirEntry& folder, std::span<const orv::ContainedChange> changes, const ChangeProgress& progress)
{
    const QString archive = GetArchivePath(folder), inner = folder.GetPath().mid(archive.size() + 1);
    std::vector<orv::ContainedChange> below(changes.begin(), changes.end());
    if (!inner.isEmpty())
        for (orv::ContainedChange& change : below) {
            change.name = orv::PathCombine(inner, change.name);
            if (!change.newName.isEmpty())
                change.newName = orv::PathCombine(inner, change.newName);
        }
    orv::CArchives& archives = orv::CArchives::Get();
    const bool isPrivate = GetKind() == FolderKind::PrivateArchive;
    if (isPrivate && RemovesAll(archive, below)) // a full disk has no room to write it anew
        return orv::DeleteFile(archive);
    auto applied = archives.Apply(archive, below, progress);
    if (applied && isPrivate)
        if (const auto left = archives.List(archive); left && left->empty())
            return orv::DeleteFile(archive); // the thing for which it was made is gone
    return applied;
}

// Names decide: a menu asks this for each chosen file.
EntryCapabilities CArchiveFolder::GetCapabilities(const IDirEntry& child) const
{
    DirEntryRefCountPtr archive = child.GetParent();
    while (archive && !archive->IsArchive())
        archive = archive->GetParent();
    const bool canChange = archive && orv::CArchives::CanWriteFormat(archive->GetName());
    return {.canDelete = canChange, .canRename = canChange, .canMove = canChange, .canCopy = true};
}

bool CArchiveFolder::IsExcluded(const IDirEntry& folder)
{
    if (GetKind() == FolderKind::PrivateArchive)
        return true;
    const DirEntryRefCountPtr parent = folder.GetParent();
    return CVirtualFolder::IsExcluded(folder) || (parent && parent->IsExcluded()); // also by the kind of the drive
}
