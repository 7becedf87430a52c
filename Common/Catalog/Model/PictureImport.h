// What a picture file says about itself, as a catalog keeps it.
#pragma once

#include "Common/Catalog/Records/CDBAssetRec.h"

#include <QStringList>

class CMetadataHandler;
namespace orv {
class Image;
}

struct PictureImport {
    CDBAssetRec record; // LoadedFields names what the file told

    // Whether these are taken over is the caller's decision: a catalog that has the picture knows better.
    QStringList keywords, categories, collections; // the latter two as paths
    AssetField::Mask ownFields = 0;                // of the record: rating, caption and so on

    bool isUpright = true; // as its pixels are stored
};

// Only its size and kind.
[[nodiscard]] PictureImport ImportPictureHeader(orv::Image& image, CMetadataHandler* handler);

// What was said about a file that is no picture.
[[nodiscard]] PictureImport ImportSidecar(const QString& path);

// The image has been decoded or is opened for it. Without a handler (no catalog) the built-in fields are used.
// `known`: of a picture that the catalog has. What people could have taken out of its file since then becomes empty.
[[nodiscard]] PictureImport ImportPicture(
    const QString& path, orv::Image& image, CMetadataHandler* handler, const CDBFieldValueRecMap* known = nullptr);
