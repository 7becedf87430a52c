// A camera file as a DNG file: the sensor's values and what they mean, the camera's preview, and the metadata.
#pragma once

#include "Common/Base/Result.h"
#include "Common/PlugIns/CodecLease.h"

#include <QString>

namespace orv {

class Image;

struct DngTarget {
    QString path;
    bool keepMetadata = true;
    std::function<Result<>()> beforeReplacing = {}; // when the new file is safe on disk
};

// 0 or a PlugInError. The source's develop settings go into the new file's sidecar.
int WriteDng(Image& source, const DngTarget& target, const PlugInProgress& progress = {});

} // namespace orv
