// Writes metadata into picture files without touching a pixel; for camera files, into their sidecars.
//
// Whole blocks go this way: a comment, a profile, what was taken from another file. Single fields are changed by
// WriteFileMetadata. All functions may wait for a disk and may be called from any thread.
#pragma once

#include "Common/Metadata/CMetadataList.h"
#include "Common/PlugIns/CodecLease.h"

namespace orv {

// What the files of a format can be given.
struct MetadataSupport {
    uint32_t format = 0;
    uint32_t blobs = 0, nativeBlobs = 0; // as in PlugInFormat
    bool isRaw = false;                  // all of it goes into the sidecar

    [[nodiscard]] bool Writes(const Guid& kind) const;
    [[nodiscard]] NativeMetadata Native() const;
};

// By the extension; a camera file that is named like a TIFF file counts as what it is. Nothing when no module writes
// metadata into such files.
[[nodiscard]] std::optional<MetadataSupport> QueryMetadataSupport(const QString& path);

// The format takes it, and the file or its sidecar may be changed.
[[nodiscard]] bool CanWriteMetadataKind(const QString& path, const Guid& kind);

enum class [[nodiscard]] MetadataWriteResult : int{
    Written = 0, NoFile = -1,
    CantWrite = -2,   // read-only, no room, or changed by others meanwhile
    NoEncoder = -3,   // for this extension
    KindRefused = -5, // the format has no place for one of the items
    Failed = -8,      // the file is damaged, or a block too large for the format
};

// Items replace what the file has of their kind, empty ones remove it; all else stays to the byte. The file is
// replaced whole or not at all.
MetadataWriteResult WriteMetadataListToFile(
    const QString& path, const CMetadataList& items, const PlugInProgress& progress = {});
MetadataWriteResult WriteMetadataItem(const QString& path, CMetadataList::Item item);
MetadataWriteResult WriteTextMetadataItem(const QString& path, const QString& comment);

// BuildMetadataList for the format of this file, which needn't exist yet.
[[nodiscard]] std::shared_ptr<CMetadataList> CollectMetadataFields(
    const CMetadataList* list, const MetadataChanges& changes, const QString& targetPath);

} // namespace orv
