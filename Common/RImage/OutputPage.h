// OutputPage: a page of a picture as it leaves the program: on paper, in a PDF, a web album, a show, a presentation.
//
//     const Result<CDIBPtr> pixels = MakeOutputPage(*entry->GetImage(), {.box = {2048, 2048}});
//
// Developed as its settings say, upright, see-through parts on white, in 24 bits. Its colours are the usual ones, or
// those of a profile. Any thread; it decodes.
#pragma once

#include "Common/Base/Result.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

#include <QByteArray>
#include <QSize>

#include <memory>

class CMetadataList;
class ExifMetadata;

namespace orv {

class Image;

struct OutputPageOrder {
    int page = 0;
    QSize box = {};          // the page is fitted into it; a side of 0 is free. Only drawings are enlarged
    QByteArray profile = {}; // the content of the profile whose colours it gets; empty: the usual ones
    int intent = 1;
    QByteArray assumedProfile = {}; // of a picture that doesn't say what its colours mean; empty: the usual one
    std::function<CDIBPtr(const CDIBPtr&)> change = {}; // in the picture's own colours; empty pixels are a failure
    Progress progress = {};                             // of decoding, on any thread; false stops it
};

// The failure is a sentence for people, and its code a PlugInError.
[[nodiscard]] Result<CDIBPtr> MakeOutputPage(Image& image, const OutputPageOrder& order = {});

// The same for pixels that lie in no file: those of an open document, or a page that is wanted in a second size.
// `profile` is theirs.
[[nodiscard]] Result<CDIBPtr> MakeOutputPage(
    const CDIBPtr& pixels, const QByteArray& profile, const OutputPageOrder& order = {});

// For a file that gets such a page in the usual colours: what the picture says, but nothing of its own colours.
[[nodiscard]] std::shared_ptr<const CMetadataList> GetOutputMetadata(Image& image);

// What EXIF data say of the colours: that they are the usual ones, or those of a profile.
void SetColourSpace(ExifMetadata& exif, bool isUsual);
void SetResolution(ExifMetadata& exif, QSize pixelsPerInch);

// Layers and the frames of an animation are no pages of their own. Opens the file.
[[nodiscard]] int CountOutputPages(Image& image);

} // namespace orv
