// Makes the thumbnail of an entry: from the catalog, from a preview inside the file, or from the picture itself.
#pragma once

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/RImage/Image.h"

#include <QImage>

#include <stop_token>

constexpr int StoredThumbnailSize = 240; // longer side of those in the catalog

// Null when the entry can't have one or the token asked to stop. The picture is upright and fits into the box.
[[nodiscard]] QImage MakeThumbnail(const IDirEntry& entry, QSize box, const std::stop_token& quit);

// From the file alone. The image may be asked for more afterwards.
[[nodiscard]] QImage DecodeThumbnail(orv::Image& image, bool isRaw, QSize box, const std::stop_token& quit);
