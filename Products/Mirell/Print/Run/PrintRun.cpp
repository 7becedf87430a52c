#include "Products/Mirell/Print/Run/PrintRun.h"

#include "Common/Platform/FileName.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Printer/PrintService.h"
#include "Products/Mirell/Print/Run/CPagePictures.h"

#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryDir>

using namespace orv;
using namespace Qt::StringLiterals;

Result<> WritePdf(const CPrintPages& pages, PageRange range, const QString& path, IBatchHost& host)
{
    constexpr double PointsInInch = 72;
    const PrintSetup& setup = pages.Setup();
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        return Failure(file.errorString().toStdString());
    CPagePictures pictures(pages, range, host);
    {
        QPdfWriter writer(&file);
        writer.setCreator(u"MirellDesk"_s);
        writer.setTitle(Str(13332, "Pictures"));
        writer.setResolution(PrintSetup::UnitsPerInch);
        writer.setPageSize(QPageSize(setup.paper * PointsInInch, QPageSize::Point, {}, QPageSize::ExactMatch));
        writer.setPageMargins({});
        QPainter painter(&writer);
        painter.setRenderHint(QPainter::LosslessImageRendering);
        const PrintGrounds grounds = LoadPrintGrounds(setup.sheet);
        const Result<> painted = pictures.ForEachPage([&](const PrintPage& page, const PrintPictureSource& picture) {
            if (page.number > range.first)
                writer.newPage();
            painter.save();
            PaintPrintPage(painter, pages, page, grounds, picture);
            painter.restore();
            return file.error() == QFileDevice::NoError ? Result<>() : Failure(file.errorString().toStdString());
        });
        painter.end();
        if (!painted)
            return painted;
    }
    if (!file.flush() || file.error() != QFileDevice::NoError)
        return Failure(file.errorString().toStdString());
    file.close();
    if (pictures.GetJpegFiles().empty())
        return {};
    const Result<const IPrintService*> service = GetPrintService();
    return service ? (*service)->UseJpegFiles(ToFileBytes(path), pictures.GetJpegFiles())
                   : Failure(service.error().message);
}

Result<> PrintPages(const CPrintPages& pages, PageRange range, const PrintTicket& ticket, IBatchHost& host)
{
    const Result<const IPrintService*> service = GetPrintService();
    if (!service)
        return Failure(service.error().message);
    // A paused queue would take the job and print it on some other day.
    for (const PrintQueue& queue : (*service)->GetQueues().value_or(std::vector<PrintQueue>()))
        if (queue.name == ticket.queue && !queue.problem.empty())
            return Failure(Str(167101, "This printer is paused or takes no jobs: %1")
                               .arg(QString::fromStdString(queue.problem))
                               .toStdString());
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"pages.pdf"_s);
    if (const Result<> written = WritePdf(pages, range, path, host); !written)
        return written;
    const Result<int> job
        = (*service)->Print(ToFileBytes(path), ticket, [&](size_t, size_t) { return !host.IsCancelled(); });
    if (host.IsCancelled())
        return Failure("cancelled", PrintWasCancelled);
    return job ? Result<>() : Failure(job.error().message);
}
