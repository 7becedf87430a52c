// The small picture that stands in a view until the real one is decoded.
#pragma once

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/RImage/View/ViewPage.h"

#include <QImage>

#include <stop_token>

// From a thumbnail that is at hand.
[[nodiscard]] orv::ViewPage MakeStandIn(const IDirEntry& entry, const QImage& thumbnail);

// The same as a picture of its own, where there is no larger one.
[[nodiscard]] std::shared_ptr<orv::Image> MakeSmallPicture(const QImage& thumbnail);

// On a worker: the preview inside the file, else the catalog's thumbnail. Without pixels when there is neither.
[[nodiscard]] orv::ViewPage LoadStandIn(const IDirEntry& entry, QSize box);

// On a worker: the same for a file that is too far away to be read itself, such as an online one. Null: it has none.
[[nodiscard]] std::shared_ptr<orv::Image> LoadSmallPicture(
    const IDirEntry& entry, QSize box, const std::stop_token& quit);
