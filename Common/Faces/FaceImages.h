// Pictures and boxes of faces. Boxes are parts of the picture, and count y from its bottom.
#pragma once

#include "Common/Faces/FaceData.h"

#include <memory>
#include <optional>

namespace orv {
class Image;
}

// As the picture is shown: turned upright, a camera file with its settings. Empty when it can't be read or was
// cancelled.
[[nodiscard]] std::shared_ptr<orv::Image> OpenImageForFaces(const DirEntryRefCountPtr& entry);
[[nodiscard]] int GetPageCountForFaces(orv::Image& image); // a layered document is one picture
// Who asks whether it is whole also gets what can be read of a damaged page.
[[nodiscard]] orv::CDIBPtr DecodeImagePageForFaces(
    orv::Image& image, int page, const Cancelled& cancelled = {}, bool* isWhole = nullptr);

[[nodiscard]] orv::CDIBPtr CropFaceImage(const orv::CDIBPtr& page, const ORVCore::CRectRelative& box);
// Of a face that was drawn by hand: just its box. Of one that was found: with some hair and neck.
[[nodiscard]] orv::CDIBPtr CropManualFaceThumbnail(const orv::CDIBPtr& page, const ORVCore::CRectRelative& box);
[[nodiscard]] orv::CDIBPtr CropDetectedFaceThumbnail(const orv::CDIBPtr& page, const ORVCore::CRectRelative& box);
[[nodiscard]] ORVCore::CRectRelative AddHairAndNeck(const ORVCore::CRectRelative& found);
[[nodiscard]] ORVCore::CRectRelative RemoveHairAndNeck(const ORVCore::CRectRelative& larger);
[[nodiscard]] ORVCore::CRectRelative MakeDisplayBox(const ORVCore::CRectRelative& found); // a little narrower

// The same part of a picture, if brighter, softer or without colours; and turned clockwise since.
[[nodiscard]] bool LookAlike(const orv::CDIBPtr& before, const orv::CDIBPtr& now, int quarters = 0);
// Where a part of a picture is now that was cropped, scaled or mirrored since, or changed as above. Nothing: it can't
// be found. Takes some tenths of a second.
[[nodiscard]] std::optional<ORVCore::CRectRelative> FindPart(const orv::CDIBPtr& page, const orv::CDIBPtr& part);

// One lies in the other for the greater part.
[[nodiscard]] bool FaceRectsOverlap(const ORVCore::CRectRelative& one, const ORVCore::CRectRelative& other);
// Somebody may have drawn it around this face, and around no more than that: people draw generously.
[[nodiscard]] bool IsFrameOfFace(const ORVCore::CRectRelative& frame, const ORVCore::CRectRelative& face);
// The numbers agree, but for what is lost in files. A 0 only equals a 0.
[[nodiscard]] bool FaceRectsNearlyEqual(
    const ORVCore::CRectRelative& one, const ORVCore::CRectRelative& other, double tolerance);
