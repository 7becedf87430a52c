// The small picture that stands in a view until the real one is decoded.
#pragma once

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/RImage/View/ViewPage.h"

#include <QImage>

// From a thumbnail that is at hand.
[[nodiscard]] orv::ViewPage MakeStandIn(const IDirEntry& entry, const QImage& thumbnail);

// On a worker: the preview inside the file, else the catalog's thumbnail. Without pixels when there is neither.
[[nodiscard]] orv::ViewPage LoadStandIn(const IDirEntry& entry, QSize box);
