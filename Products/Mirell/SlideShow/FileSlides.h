// Slides that are files of the user, read with all our decoders.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Products/Mirell/SlideShow/Engine/CD3DSlideShowItem.h"

namespace orv {
class Image;
}

// The entry tells what the texts over the slide want.
[[nodiscard]] CD3DSlideShowItem MakeFileSlide(const QString& path, const DirEntryRefCountPtr& entry = {});
[[nodiscard]] CD3DSlideShowItem MakeSampleSlide(const QImage& picture);

// Films and sounds that are slides of their own. A WAV file is none: it is what was said about the picture beside it.
[[nodiscard]] bool IsSlideShowMediaFile(const QString& path);
// Cameras put a spoken note into the picture or beside it.
[[nodiscard]] std::shared_ptr<const QString> GetAudioFile(orv::Image& image, const QString& path);
