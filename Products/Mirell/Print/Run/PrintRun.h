// Brings pages onto paper and into files. On a worker: `host` shows how far it is, and asks.
//
// A picture that can't be read leaves its place empty, once the person agrees.
#pragma once

#include "Products/Mirell/Batch/Pipeline/IBatchHost.h"
#include "Products/Mirell/Print/Pages/CPrintPages.h"
#include "Products/Mirell/Print/Printer/IPrintService.h"

#include <climits>

inline constexpr int PrintWasCancelled = -11; // Error::code of all of these; the others are sentences for people

class QFile;

struct PageRange {
    int first = 1, last = INT_MAX; // all that there are
};

// Answers the JPEG files whose bytes are still to take the place of a stand-in.
[[nodiscard]] orv::Result<std::vector<JpegForPdf>> WritePdf(
    const CPrintPages& pages, PageRange range, QFile& file, IBatchHost& host);

[[nodiscard]] orv::Result<> PrintPages(
    const CPrintPages& pages, PageRange range, const PrintTicket& ticket, IBatchHost& host);

// One file for each page; the second is "sheet2.jpg". `options`: of the encoder. Answers those that were written.
[[nodiscard]] orv::Result<QStringList> WriteSheetFiles(
    const CPrintPages& pages, const QByteArray& options, IBatchHost& host);

[[nodiscard]] QString GetSheetPath(const QString& first, int page);
