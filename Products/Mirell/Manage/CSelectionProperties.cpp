#include "Products/Mirell/Manage/CSelectionProperties.h"

CSelectionProperties::CSelectionProperties(const CDirRefTable& entries)
    : count(entries.GetCount())
{
    allDeletable = allMovable = allCopyable = allRenamable = allImages = count > 0;
    for (const DirEntryRefCountPtr& entry : entries) {
        const EntryCapabilities can = entry->GetCapabilities();
        allDeletable &= can.canDelete;
        allMovable &= can.canMove;
        allCopyable &= can.canCopy;
        allRenamable &= can.canRename;

        const bool isFolder = entry->IsFolder(), isImage = !isFolder && entry->IsImage();
        allImages &= isImage;
        anyImage |= isImage;
        anyFolder |= isFolder;
        folders += isFolder;
        anyExcluded |= entry->IsExcluded();
    }
}
