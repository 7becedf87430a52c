// MakePageFiles: the pictures of a wizard as JPEG files, as they leave the program: developed, upright, in the usual
// colours. On all cores, with no more of them in memory than there is room for.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Threads/Parallel.h"

#include <QSize>

struct PageFile {
    int picture = 0; // its index among the pictures
    int page = 0, pageCount = 1;
    QSize size;
    QString path; // empty: the picture can't be read
};

struct PageFilesOrder {
    const orv::CTemporaryFolder& folder; // of the new files
    CDirRefTable pictures = {};
    QSize box = {};       // pages are fitted into it; a side of 0 is free
    bool allPages = true; // else the first of each picture
    bool skips = false;   // pictures that can't be read; else the first one ends it
    QByteArray jpegOptions = {};
};

// In the order of the pictures and their pages. Failures are sentences for people that name the file. `progress` is
// called on several threads; false stops it (ECANCELED).
[[nodiscard]] orv::Result<std::vector<PageFile>> MakePageFiles(
    const PageFilesOrder& order, const orv::Progress& progress = {});

// A sentence for people: the folder for temporary files took none, which has nothing to do with the place that they
// chose. The reason is one of the system's.
[[nodiscard]] orv::Error ExplainTemporaryFolder(int reason);
