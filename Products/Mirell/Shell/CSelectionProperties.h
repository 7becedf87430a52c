// CSelectionProperties: what a selection allows, so that commands are enabled without looking at its files again.
//
// "has" speaks of some entry, "all" of each. Nothing holds of an empty selection.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

class CSelectionProperties {
public:
    // Whether the catalog leaves an entry out. Its own answer may take long: a list remembers those of its folders.
    using ExclusionTest = std::function<bool(const IDirEntry&)>;

    CSelectionProperties() = default;
    // Asks only what is loaded: it never waits for a disk.
    explicit CSelectionProperties(const CDirRefTable& entries, const ExclusionTest& isExcluded = {});
    // For whoever knows which of them are folders.
    CSelectionProperties(const CDirRefTable& entries, const CDirRefTable& folders, const ExclusionTest& isExcluded);

    // Ratings, labels, keywords, categories and collections. People are told what has not taken them.
    [[nodiscard]] bool TakesCatalogValues() const { return count > 0 && !allExcluded && !hasFar; }
    [[nodiscard]] bool CanBeTurned() const { return hasWritableStills && !hasDocuments; }

    int count = 0;
    EntryCapabilities can; // all of them
    bool hasRenamable = false;
    bool hasFileSystemItems = false;

    bool hasFiles = false;
    bool hasFolders = false; // a link counts as what it leads to
    bool hasRoots = false;   // of volumes
    bool hasArchives = false, allArchives = false;
    bool hasDocuments = false;
    bool hasMedia = false, allMedia = false;
    bool hasImages = false, allImages = false; // what a decoder reads; for "all", no document
    bool hasPictures = false;                  // still ones
    bool hasRaw = false;

    bool hasEncodable = false, hasNotEncodable = false; // of a format that can be written
    bool hasReadOnly = false;
    bool hasWritableStills = false;
    bool hasExcluded = false, allExcluded = false;
    bool hasFar = false; // counts as excluded, too: see orv::IsFarFile
    bool allExist = false;

private:
    void Add(const IDirEntry& entry, const ExclusionTest& isExcluded);
};

[[nodiscard]] bool IsStillPicture(const IDirEntry& entry); // no film, sound or document
