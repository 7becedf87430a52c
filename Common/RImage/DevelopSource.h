// DevelopSource: a picture as developing starts from it.
#pragma once

#include "Common/Base/Result.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/DecodeParams.h"

#include <QByteArray>

#include <memory>

namespace orv {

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

// The output colour space that the settings of a RAW file name. Empty: the usual colours.
[[nodiscard]] QByteArray GetDevelopColorProfile(QStringView settings);

} // namespace orv
