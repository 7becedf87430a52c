// What every window does around saving a picture.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

class IBrowser;
class IViewerHost;
class QWidget;

namespace orv {
struct SaveAsParams;
}

// What was typed for the picture comes along, and isn't taken for somebody else's change. Nor is what is just being
// done to it in a list: afterwards it may have another name. A disk that doesn't answer is waited for here, too, since
// no later step can be cancelled. False: the person didn't want to wait.
[[nodiscard]] bool WaitForOthers(QWidget& owner, const DirEntryRefCountPtr& picture);

// SaveImageAs over this window. A dialog begins with the choices of last time, and no picture is left meanwhile. Who is
// turning or renaming the source, if any, comes first or waits. Null: cancelled or failed.
[[nodiscard]] DirEntryRefCountPtr SavePicture(
    IBrowser& browser, orv::SaveAsParams& params, const DirEntryRefCountPtr& source);
[[nodiscard]] DirEntryRefCountPtr SavePicture(
    IViewerHost& host, orv::SaveAsParams& params, const DirEntryRefCountPtr& source);

// Tells all windows, and has the catalog give the file what it knows of its source, or forget that.
void AnnounceSavedPicture(
    IBrowser& browser, const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& saved, bool keepsCatalogData);
void AnnounceSavedPicture(
    IViewerHost& host, const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& saved, bool keepsCatalogData);
