// Makes the thumbnail of an entry: from the catalog, from a preview inside the file, or from the picture itself.
#pragma once

#include "Common/Catalog/Browse/CCatalogWriter.h"
#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/RImage/Image.h"

#include <QImage>

#include <stop_token>

// Null when the entry can't have one or the token asked to stop. The picture is upright and fits into the box.
[[nodiscard]] QImage MakeThumbnail(const IDirEntry& entry, QSize box, const std::stop_token& quit);

// As the person wants them. Thumbnails that the catalog has from before have the other mark in their record.
[[nodiscard]] bool TurnsPictures();
[[nodiscard]] TriState GetMarkOfOthers();

// For the catalog, from the file. A quick one may be small: the preview that the camera put there.
enum class ThumbnailKind { Quick, Good };
[[nodiscard]] EncodedThumbnail MakeStoredThumbnail(
    const IDirEntry& entry, orv::Image& image, ThumbnailKind kind, const std::stop_token& quit);
