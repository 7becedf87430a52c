// The pictures of an album: a small copy of each, a large one, and the one in full size, on all cores.
#pragma once

#include "Common/Threads/Parallel.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/AlbumPages.h"

namespace album {

struct AlbumImagesOrder {
    const CSettings& settings;
    const CDirRefTable& pictures;
    const QStringList& names; // of the new files, without extension
    QString folder;           // holds "images" with its folders
};

struct AlbumImages {
    std::vector<CImageData> images;
    QStringList unreadable; // pictures that are damaged or gone; the others were made all the same
};

// `progress` is called on several threads; false stops it (ECANCELED). Failures of writing end it.
[[nodiscard]] orv::Result<AlbumImages> MakeAlbumImages(const AlbumImagesOrder& order, const orv::Progress& progress);

// For everybody to read, as a web server has to. The original may be for its owner alone.
orv::Result<> CopyForEverybody(
    const QString& from, const QString& to, const std::function<bool(uint64_t done)>& progress = {});

} // namespace album
