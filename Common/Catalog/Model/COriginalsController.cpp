#include "Common/Catalog/Model/COriginalsController.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/SpecialFolders.h"
#include "Common/Utils/PathUtils.h"

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

void DeleteOrWarn(const QString& path)
{
    if (const auto deleted = orv::DeleteFile(path); !deleted)
        qWarning("a file that isn't needed any more stays: %s", deleted.error().message.c_str());
}

} // namespace

QString COriginalsController::GetOriginalPath(const QString& path)
{
    const QString folder = orv::PathCombine(orv::GetParentPath(path), GetOriginalsFolderName());
    return orv::PathCombine(folder, orv::GetFileNamePart(path));
}

bool COriginalsController::HasOriginal(const QString& path)
{
    return orv::FileExists(GetOriginalPath(path));
}

bool COriginalsController::AnyHasOriginal(const CDirRefTable& entries) const
{
    return std::any_of(entries.begin(), entries.end(),
        [](const DirEntryRefCountPtr& entry) { return entry->CanSave() && HasOriginal(entry->GetPath()); });
}

orv::Result<> COriginalsController::KeepOriginal(const QString& path)
{
    const auto& wanted = BrowseHost().GetSaveOriginals;
    if ((wanted && !wanted()) || !orv::FileExists(path) || HasOriginal(path))
        return {};

    const QString original = GetOriginalPath(path), folder = orv::GetParentPath(original);
    QStringList made;
    if (auto created = orv::CreateFolders(folder, &made); !created)
        return created;
    if (!made.isEmpty())
        m_dataManager.GetEntryForPath(folder)->SetExclusionState(true);
    if (auto copied = orv::CopyFile(path, original); !copied)
        return copied.error().code == EEXIST ? orv::Result<>() : copied; // another program was first
    return orv::SetReadOnly(original, true);
}

void COriginalsController::OnReplaced(const QString& path)
{
    SetEdited(m_dataManager.GetEntryForPath(path), true);
}

void COriginalsController::SetEdited(const DirEntryRefCountPtr& entry, bool edited)
{
    static_cast<const CDirEntry&>(*entry).RefreshFileInfo();
    if (CDBAssetRec* const record = entry->LockRecord()) {
        record->IMGEDITED = ToTriState(edited);
        record->LoadedFields |= AssetField::IMGEDITED;
        record->ChangedFields |= AssetField::IMGEDITED;
    }
    entry->UnlockRecord();
    entry->CommitRecord(edited); // a picture that the catalog doesn't have needn't be told that it isn't edited
    if (const auto& tell = BrowseHost().OnDirEntriesChanged)
        tell(CDirRefTable({entry}));
}

orv::Result<> COriginalsController::RestoreOriginal(const DirEntryRefCountPtr& entry)
{
    const QString path = entry->GetPath(), original = GetOriginalPath(path);
    if (!orv::FileExists(original))
        return {};

    // Everything that can fail for want of space happens before the edited picture goes.
    const QString restored = orv::MakeUniqueFileName(path);
    if (auto copied = orv::CopyFile(original, restored); !copied)
        return copied;
    auto placed = orv::SetReadOnly(restored, false);
    if (placed)
        if (auto trashed = orv::MoveToTrash(path); !trashed && trashed.error().code != ENOTSUP)
            placed = trashed;
    if (placed)
        placed = orv::RenameFile(restored, path, orv::IfThere::Replace);
    if (!placed) {
        if (orv::FileExists(path)) // else the copy is all there is
            DeleteOrWarn(restored);
        return placed;
    }
    RemoveRest(original);
    SetEdited(entry, false);
    return {};
}

orv::Result<> COriginalsController::DiscardOriginal(const DirEntryRefCountPtr& entry)
{
    const QString original = GetOriginalPath(entry->GetPath());
    if (orv::FileExists(original))
        if (auto deleted = orv::MoveToTrash(original); !deleted)
            return deleted;
    RemoveRest(original);
    SetEdited(entry, false);
    return {};
}

// What is left of an original that isn't needed any more. The folder goes with the last one.
void COriginalsController::RemoveRest(const QString& original)
{
    for (const QString& path : {original, original + u".xmp"_s})
        if (orv::FileExists(path))
            DeleteOrWarn(path);
    if (orv::DeleteEmptyFolder(orv::GetParentPath(original)))
        m_dataManager.RemoveEntry(m_dataManager.GetEntryForPath(orv::GetParentPath(original)), true);
}
