// A picture without a file, from the clipboard or a drop, gets one.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

#include <QImage>

class CDataManager;
class IBrowser;
class QWidget;

namespace orv {
class COptions;
}

// Asks for name and format, beginning with the format of last time. The path; empty when nothing was saved. Without a
// title and a name it has those of the clipboard.
[[nodiscard]] QString SaveClipboardImageAs(QWidget* owner, orv::COptions& options, CDataManager& dataManager,
    const QImage& picture, const QString& folder, const QString& title = {}, QString name = {});

// Where a new picture may lie: the folder that is shown, unless that is within an archive, on a camera or private. What
// is written to the private folder's own path would lie there for everybody to read, and in no list.
[[nodiscard]] QString GetFolderForPictures(const DirEntryRefCountPtr& shown);

// That, when the running event is over, so that a drop may call it. The windows are told, and the list selects it.
void PasteImage(IBrowser& browser, const QImage& picture, const DirEntryRefCountPtr& folder);
