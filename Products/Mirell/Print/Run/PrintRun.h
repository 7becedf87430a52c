// Brings pages onto paper and into files. On a worker: `host` shows how far it is, and asks.
//
// A picture that can't be read leaves its place empty, once the person agrees.
#pragma once

#include "Products/Mirell/Batch/Pipeline/IBatchHost.h"
#include "Products/Mirell/Print/Pages/PaintPrintPage.h"
#include "Products/Mirell/Print/Printer/IPrintService.h"

#include <climits>

// Error::code of all of these; the others are sentences for people. EINPROGRESS: pages may come out nevertheless.
inline constexpr int PrintWasCancelled = -11;

class QFile;

struct PageRange {
    int first = 1, last = INT_MAX; // all that there are
};

// A document of this page alone. Any thread.
[[nodiscard]] orv::Result<> WritePdfPage(const CPrintPages& pages, const PrintPage& page, const PrintGrounds& grounds,
    const PrintPictureSource& picture, QFile& file);

[[nodiscard]] orv::Result<> PrintPages(
    const CPrintPages& pages, PageRange range, const PrintTicket& ticket, IBatchHost& host);

// One file for each page; the second is "sheet2.jpg". `options`: of the encoder. Answers those that were written.
[[nodiscard]] orv::Result<QStringList> WriteSheetFiles(
    const CPrintPages& pages, const QByteArray& options, IBatchHost& host);

[[nodiscard]] QString GetSheetPath(const QString& first, int page);

// "Rome 12.05" has no extension yet.
[[nodiscard]] QString GiveSheetExtension(const QString& path, const QString& extension);
