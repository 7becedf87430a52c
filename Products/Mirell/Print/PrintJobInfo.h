// PrintJobInfo: what a window has printed. The print dialog is shown, and the call returns when it has closed.
//
//     PrintJobInfo{.owner = GetFrameWnd()}.PrintFiles(entries);
//
// User-interface thread. Links, files that are no pictures and dead entries are sorted out here.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/PImage/CDIBPtr.h"

#include <QByteArray>

#include <vector>

class QWidget;

// What a page holds. Choose lets the person say, and remembers it; the others offer only theirs.
enum class PrintLaunch { Choose = 0, FullPage = 1, ContactSheet = 2, SheetFiles = 3, Layout = 4 };

// A picture as it is on the screen, saved or not.
struct PictureToPrint {
    orv::CDIBPtr pixels;
    QByteArray profile = {};        // what its colours mean; empty: the usual ones
    DirEntryRefCountPtr entry = {}; // what captions tell about it; empty: only its name is known
    QString name = {};              // without an entry
};

struct PrintJobInfo {
    QWidget* owner = nullptr;
    PrintLaunch launch = PrintLaunch::Choose;
    bool showsDialog = true; // without, it prints as the last time

    // False: nothing was printed.
    bool PrintFiles(CDirRefTable entries) const; // a copy: the selection may change meanwhile
    bool PrintImages(const std::vector<PictureToPrint>& pictures) const;
};
