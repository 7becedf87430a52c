// What every window does around saving a picture.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

class ExifMetadata;
class IBrowser;
class IViewerHost;
class QSize;

namespace orv {
struct SaveAsParams;
}

// SaveImageAs over this window. A dialog begins with the choices of last time, and no picture is left meanwhile.
[[nodiscard]] bool SavePicture(IBrowser& browser, orv::SaveAsParams& params);
[[nodiscard]] bool SavePicture(IViewerHost& host, orv::SaveAsParams& params);

void SetResolution(ExifMetadata& exif, QSize pixelsPerInch);

// Tells all windows, and has the catalog give the file what it knows of its source, or forget that.
void AnnounceSavedPicture(
    IBrowser& browser, const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& saved, bool keepsCatalogData);
void AnnounceSavedPicture(
    IViewerHost& host, const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& saved, bool keepsCatalogData);
