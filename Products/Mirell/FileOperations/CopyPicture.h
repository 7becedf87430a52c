// Puts a picture itself into the clipboard, for other programs.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

#include <QRect>

class CModeFrameWnd;

namespace orv {
class CThreadStore;
}

// Without a part the whole picture. The frame shows that it is on its way, and says when it can't be read.
void CopyPicture(CModeFrameWnd& frame, orv::CThreadStore& workers, const DirEntryRefCountPtr& entry, int page = 0,
    const QRect& part = {});
