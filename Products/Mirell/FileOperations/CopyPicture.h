// Puts a picture itself into the clipboard, for other programs.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

#include <QImage>

class CModeFrameWnd;

namespace orv {
class CThreadStore;
class Image;
struct DecodeParams;
} // namespace orv

// What is seen of a picture, which may be more than its file holds.
struct SeenPicture {
    DirEntryRefCountPtr entry;
    int page = 0;
    QRect part = {};                           // none: the whole picture
    std::shared_ptr<orv::Image> snapshot = {}; // instead of the picture
    bool hasAutoLevels = false;
};

// The frame shows that it is on its way, and says when it can't be read.
void CopyPicture(CModeFrameWnd& frame, orv::CThreadStore& workers, const SeenPicture& seen);

// Its two steps. The first is for a worker: in the colours that other programs expect, null when it can't be read.
[[nodiscard]] QImage ReadPictureToCopy(
    orv::Image& image, int page, const orv::DecodeParams& params, bool withAutoLevels = false);
void PutPictureOnClipboard(
    const QImage& picture, const DirEntryRefCountPtr& file); // for programs that take files, if any
