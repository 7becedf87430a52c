// DevelopSource: a picture as developing starts from it.
#pragma once

#include "Common/Base/Result.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/DecodeParams.h"

#include <QByteArray>

#include <functional>
#include <memory>
#include <optional>

class CMetadataList;
class QRectF;
class QSize;
class QTransform;

namespace orv {

class CDevelopMove;
class Image;
struct RAWRenderSettings;

struct DevelopSource {
    // Whole and with all its depth. Of a RAW file the sensor's values, demosaiced and not turned; others are upright.
    CDIBPtr pixels = {};
    std::shared_ptr<const RAWRenderSettings> raw = {}; // null for all other pictures
    QByteArray colourProfile = {};                     // of those; empty: the usual colours
};

// Not on the window's thread. The error is a sentence for people that names the file; its code a PlugInError.
[[nodiscard]] Result<DevelopSource> LoadDevelopSource(Image& image, const DecodeProgress& progress = {});

[[nodiscard]] QSize GetUndevelopedSize(const Image& image); // upright

// Faces, and whatever else is marked in a picture, go where its pixels went. What isn't in it any more is left out, and
// so is what `stays` refuses by its old place.
void MoveRegions(CMetadataList& list, const CDevelopMove& move, const std::function<bool(const QRectF&)>& stays = {});
// The same for any other change: `points` tells where a pixel of the old picture lies in the new one. Null stays null.
// `page`: only that one was changed, and the first tells the faces of all.
[[nodiscard]] std::shared_ptr<const CMetadataList> MoveRegions(const std::shared_ptr<const CMetadataList>& list,
    QSize before, QSize now, const QTransform& points, const std::function<bool(const QRectF&)>& stays = {},
    std::optional<int> page = {});
// For those who save what an image shows. Sidecars mark the undeveloped picture, as other programs see it.
[[nodiscard]] std::shared_ptr<const CMetadataList> GetMetadataOfPixels(Image& image);

// The output colour space that the settings of a RAW file name. Empty: the usual colours.
[[nodiscard]] QByteArray GetDevelopColorProfile(QStringView settings);

} // namespace orv
