// A picture rarely travels alone: sidecars, camera thumbnails, kept originals and developed copies go with it.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

enum class Relation {
    Beside,    // in the same folder: photo.jpg.xmp, clip.thm
    Original,  // in the folder of originals
    Developed, // in the folder of developed copies
};

struct RelatedFile {
    DirEntryRefCountPtr entry;
    Relation relation = Relation::Beside;
};

// Those that are on the disk. A link has none.
[[nodiscard]] std::vector<RelatedFile> FindRelatedFiles(const IDirEntry& entry);

// The name that it gets when the picture gets a new one. Empty: it keeps its own (a camera's thumbnail belongs to the
// format that the picture had).
[[nodiscard]] QString GetRelatedNewName(const RelatedFile& related, const IDirEntry& picture, const QString& newName);

// Files that may belong to a picture come behind the others, so that they can share its fate.
[[nodiscard]] CDirRefTable PutPicturesFirst(const CDirRefTable& entries);

// "photo.wav" of "photo.jpg"; empty when it isn't there.
[[nodiscard]] QString FindAudioNoteBeside(const QString& path);
