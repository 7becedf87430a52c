#include "Products/Mirell/Shell/CSelectionProperties.h"

#include "Common/Platform/ContainedFiles.h"

namespace {
constexpr int s_mostAsked = 1000;
}

CSelectionProperties::CSelectionProperties(const CDirRefTable& entries, const ExclusionTest& isExcluded)
    : CSelectionProperties(
        entries, entries.GetCount() < s_mostAsked ? CDirRefTable() : entries.Filter(&IDirEntry::IsFolder), isExcluded)
{
}

CSelectionProperties::CSelectionProperties(
    const CDirRefTable& entries, const CDirRefTable& folders, const ExclusionTest& isExcluded)
    : count(entries.GetCount())
{
    if (entries.IsEmpty())
        return;
    can = {true, true, true, true, true};
    allArchives = allMedia = allImages = allExcluded = allExist = true;

    // Of very many a sample stands for all: the window must not wait, and the work itself asks each one.
    const int step = count / s_mostAsked + 1;
    for (int i = 0; i < count; i += step)
        Add(*entries[i], isExcluded);
    if (step == 1)
        return;
    // A single one of these decides what commands do.
    if (!folders.IsEmpty())
        Add(*folders[0], isExcluded);
    for (const auto isOne : {+[](const IDirEntry& entry) { return entry.IsFile(); }, &IsStillPicture})
        if (const auto one
            = std::find_if(entries.begin(), entries.end(), [&](const auto& each) { return isOne(*each); });
            one != entries.end())
            Add(**one, isExcluded);
}

void CSelectionProperties::Add(const IDirEntry& entry, const ExclusionTest& isExcluded)
{
    using Can = EntryCapabilities;
    const Can one = entry.GetCapabilities();
    for (const auto what : {&Can::canDelete, &Can::canRename, &Can::canMove, &Can::canCopy, &Can::isFileSystem})
        can.*what &= one.*what;
    hasRenamable |= one.canRename;
    hasFileSystemItems |= one.isFileSystem;

    const bool isImage = entry.IsImage() && !entry.IsAudio();
    hasFiles |= entry.IsFile();
    hasFolders |= entry.IsFolder();
    hasRoots |= entry.IsVolumeRoot();
    hasArchives |= entry.IsArchive();
    allArchives &= entry.IsArchive();
    hasDocuments |= entry.IsDocumentFormat();
    hasMedia |= entry.IsMedia();
    allMedia &= entry.IsMedia();
    hasImages |= isImage;
    allImages &= isImage && !entry.IsDocumentFormat();
    hasPictures |= IsStillPicture(entry);
    hasRaw |= entry.IsRaw();
    (isImage && entry.CanSave() ? hasEncodable : hasNotEncodable) = true;

    const bool exists = !one.isFileSystem || entry.Exists();
    const bool wasLookedAt = exists && entry.GetModifiedTime() != orv::FileTime::None; // else it would be now
    const bool isReadOnly = wasLookedAt && entry.IsReadOnly();
    allExist &= exists;
    hasReadOnly |= isReadOnly;
    hasWritableStills |= IsStillPicture(entry) && !isReadOnly;

    const bool isLeftOut = isExcluded && isExcluded(entry);
    hasFar |= orv::IsFarFile(entry.GetPath());
    hasExcluded |= isLeftOut || hasFar;
    allExcluded &= isLeftOut;
}

bool IsStillPicture(const IDirEntry& entry)
{
    return entry.IsImage() && !entry.IsMedia() && !entry.IsDocumentFormat();
}
