// The metadata of a file without a codec: reads a few kilobytes, writes without touching the pixels.
//
// JPEG, PNG, WebP and TIFF; reads DNG and most camera files too. Functions may be called from any thread.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Metadata/CMetadataList.h"
#include "Common/Metadata/GeoCoordinate.h"

#include <optional>

// `kinds`: a set of bits 1 << orv::MetaBlockKind; the fewer, the faster. A camera file's sidecar is taken into account.
// Fails when the file can't be read; a damaged one is only poor.
[[nodiscard]] orv::Result<std::shared_ptr<CMetadataList>> ReadFileMetadata(const QString& path, unsigned kinds = ~0U);

// What lists of pictures show. Members stay empty when the file doesn't have them.
struct PictureSummary {
    int width = 0, height = 0; // as stored; 0: only a decoder can tell
    int orientation = 1;       // EXIF: 1 upright, 6 to be turned clockwise by a quarter
    orv::FileTime dateTaken = orv::FileTime::None;
    QString cameraMake, cameraModel;
    std::optional<GeoPosition> place;

    // Our own metadata; what a picture has in IPTC fields is told by the fields themselves.
    orv::FileTime date = orv::FileTime::None;
    int rating = 0;
    bool isTagged = false;
    bool isDeveloped = false;
    QStringList snapshots; // states of the picture's editing that a person kept
    QString label, caption, author, notes;
    QStringList keywords, categories, collections; // the latter two as paths, see IMetadataNames
};

[[nodiscard]] PictureSummary SummariseMetadata(const PictureMetadata& metadata);
[[nodiscard]] orv::Result<PictureSummary> ReadPictureSummary(const QString& path);

// The file is replaced whole or not at all. Error::code is that of orv::MetaResult, or an errno: both are below and
// above 0. MetaResult::Format: such files are never changed, a sidecar takes their metadata.
orv::Result<> WriteFileMetadata(const QString& path, const MetadataChanges& changes);
orv::Result<> RemoveFileMetadata(const QString& path, unsigned removal); // a set of MetadataRemoval

// For other changes: gets the file's list, answers the new one. Null leaves the file alone.
using MetadataRewriter
    = std::function<std::shared_ptr<CMetadataList>(const CMetadataList& list, const NativeMetadata& native)>;
orv::Result<> RewriteFileMetadata(const QString& path, const MetadataRewriter& rewrite);
