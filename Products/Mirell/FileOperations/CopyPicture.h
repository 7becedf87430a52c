// Puts a picture itself into the clipboard, for other programs.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

#include <QImage>

class CModeFrameWnd;

namespace orv {
class CThreadStore;
struct DecodeParams;
} // namespace orv

// Without a part the whole picture. The frame shows that it is on its way, and says when it can't be read.
void CopyPicture(CModeFrameWnd& frame, orv::CThreadStore& workers, const DirEntryRefCountPtr& entry, int page = 0,
    const QRect& part = {});

// Its two steps. The first is for a worker: in the colours that other programs expect, null when it can't be read.
[[nodiscard]] QImage ReadPictureToCopy(const QString& path, int page, const orv::DecodeParams& params);
void PutPictureOnClipboard(
    const QImage& picture, const DirEntryRefCountPtr& file); // for programs that take files, if any
