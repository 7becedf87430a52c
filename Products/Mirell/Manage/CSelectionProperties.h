// CSelectionProperties: what a selection allows, so that commands are enabled without looking at its files again.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

class CSelectionProperties {
public:
    CSelectionProperties() = default;
    // Asks only what is loaded: it never waits for a disk.
    explicit CSelectionProperties(const CDirRefTable& entries);

    int count = 0;
    int folders = 0;
    // Of every entry; false when there is none.
    bool allDeletable = false, allMovable = false, allCopyable = false, allRenamable = false, allImages = false;
    // Of some entry.
    bool anyFolder = false, anyImage = false, anyExcluded = false;
};
