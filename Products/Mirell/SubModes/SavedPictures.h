// What every sub-mode does around saving a picture.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

class IViewerHost;

namespace orv {
struct SaveAsParams;
}

// SaveImageAs over this window. A dialog begins with the choices of last time, and no picture is left meanwhile.
[[nodiscard]] bool SavePicture(IViewerHost& host, orv::SaveAsParams& params);

// Tells all windows, and has the catalog give the file what it knows of its source, or forget that.
void AnnounceSavedPicture(
    IViewerHost& host, const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& saved, bool keepsCatalogData);
