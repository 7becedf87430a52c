// CSelectionProperties: what a selection allows, so that commands are enabled without looking at its files again.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

class CSelectionProperties {
public:
    // Asks only what is loaded: it never waits for a disk.
    explicit CSelectionProperties(const CDirRefTable& entries);

    EntryCapabilities can; // all of them; nothing when there is none
    bool hasFiles = false;
    bool hasPictures = false; // still ones
};

[[nodiscard]] bool IsStillPicture(const IDirEntry& entry); // no film, sound or document
