// The related files of a picture (RelatedPaths.h) as entries.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Metadata/RelatedPaths.h"

struct RelatedFile : RelatedPath {
    DirEntryRefCountPtr entry;
};

// Those that are on the disk. A link has none.
[[nodiscard]] std::vector<RelatedFile> FindRelatedFiles(const IDirEntry& entry);

[[nodiscard]] bool GoesWithPictures(const IDirEntry& entry); // by its name alone

// Files that may belong to a picture come behind the others, so that they can share its fate.
[[nodiscard]] CDirRefTable PutPicturesFirst(const CDirRefTable& entries);

// "photo.wav" of "photo.jpg"; empty when it isn't there.
[[nodiscard]] QString FindAudioNoteBeside(const QString& path);
