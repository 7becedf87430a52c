// CActionRenderParams: at which size a run works. A preview runs on a reduced copy of the document; lengths in pixels
// were recorded for the real one.
#pragma once

#include <QSize>

namespace orv {

struct CActionRenderParams {
    bool isPreview = false; // quick and small: nothing is written, and clipping warnings and the like may be left out
    QSize fullSize;         // of the real picture; empty: the document is the real one
};

} // namespace orv
