// Turns picture files on disk.
#pragma once

#include "Common/PlugIns/CodecLease.h"
#include "Common/RImage/ImageSaver.h"

namespace orv {

// Turns what people see by full quarters, clockwise, and leaves the file's pixels upright. JPEG, PNG and TIFF files
// lose nothing: their samples are turned as they are, and where that can't be only their orientation mark changes.
// Where not even that can be (BigTIFF), the answer is PlugInUnsupported; with 0 degrees also where the mark must stay.
// Other formats are written anew, all pages. Answers 0 or a PlugInError; the file is replaced whole or not at all. With
// 0 degrees an upright file isn't touched.
int RotateImageFile(
    const QString& path, int degrees, IOriginalsController* originals = nullptr, const PlugInProgress& progress = {});

// One page of a TIFF file, by its orientation mark. PlugInUnsupported for a kind that can't be taken apart.
int RotateTiffPage(const QString& path, int page, int degrees);

} // namespace orv
