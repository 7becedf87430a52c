// Puts a picture itself into the clipboard, for other programs.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

class CModeFrameWnd;

namespace orv {
class CThreadStore;
}

// The frame shows that it is on its way, and says when it can't be read.
void CopyPicture(CModeFrameWnd& frame, orv::CThreadStore& workers, const DirEntryRefCountPtr& entry, int page = 0);
