#include "Products/Mirell/Print/Run/PrintRun.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Printer/PrintService.h"
#include "Products/Mirell/Print/Run/CPagePictures.h"

#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryFile>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// A file without a name: nothing of it stays, however the program ends. In a folder on the disk, since many large
// pictures fill the memory that /tmp may be.
std::unique_ptr<QTemporaryFile> MakeFile()
{
    return std::make_unique<QTemporaryFile>(GetKnownFolder(KnownFolder::Temporary) + u"/Print-XXXXXX"_s);
}

std::string PathOf(const QFile& file)
{
    return "/proc/self/fd/" + std::to_string(file.handle());
}

// A QFile forgets a failed write with the next one, and the PDF writer asks for none.
class CCheckedDevice final : public QIODevice {
public:
    explicit CCheckedDevice(QFile& file)
        : m_file(file)
    {
        open(WriteOnly | Unbuffered);
    }

    // What has become of all that was written until now.
    [[nodiscard]] Result<> Check()
    {
        if (m_problem.isEmpty() && !m_file.flush())
            Fail();
        return m_problem.isEmpty()
            ? Result<>()
            : Failure(Str(167119, "The pages can't be written to the folder “%1”: %2. Make room there, then try again.")
                          .arg(ToDisplayName(GetKnownFolder(KnownFolder::Temporary)), m_problem)
                          .toStdString());
    }

protected:
    qint64 writeData(const char* bytes, qint64 length) override
    {
        if (m_problem.isEmpty() && m_file.write(bytes, length) != length)
            Fail();
        return m_problem.isEmpty() ? length : -1;
    }
    qint64 readData(char* /*bytes*/, qint64 /*length*/) override { return -1; }

private:
    void Fail() { m_problem = qt_error_string(errno ? errno : ENOSPC); }

    QFile& m_file;
    QString m_problem;
};

// The printer may be gone since its queues were listed. A paused queue would take the job and print it on some other
// day.
Result<> CheckQueue(const IPrintService& service, const std::string& name, const IPrintService::GoesOn& goesOn)
{
    const Result<std::vector<PrintQueue>> queues = service.GetQueues(goesOn);
    if (!queues)
        return Failure(queues.error().message);
    const auto queue = std::ranges::find(*queues, name, &PrintQueue::name);
    if (queue == queues->end())
        return Failure(Str(167120, "The printer isn't there any more. Choose another one.").toStdString());
    return queue->problem.empty() ? Result<>()
                                  : Failure(Str(167101, "This printer is paused or takes no jobs: %1")
                                                .arg(QString::fromStdString(queue->problem))
                                                .toStdString());
}

} // namespace

Result<std::vector<JpegForPdf>> WritePdf(const CPrintPages& pages, PageRange range, QFile& file, IBatchHost& host)
{
    constexpr double PointsInInch = 72;
    const PrintSetup& setup = pages.Setup();
    CCheckedDevice device(file);
    CPagePictures pictures(pages, range, host);
    QPdfWriter writer(&device);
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
        return device.Check();
    });
    painter.end();
    if (!painted)
        return Failure(painted.error().message, painted.error().code);
    if (const Result<> written = device.Check(); !written)
        return Failure(written.error().message);
    return pictures.GetJpegFiles();
}

Result<> PrintPages(const CPrintPages& pages, PageRange range, const PrintTicket& ticket, IBatchHost& host)
{
    const Result<const IPrintService*> service = GetPrintService();
    if (!service)
        return Failure(service.error().message);
    const auto goesOn = [&] { return !host.IsCancelled(); };
    const auto answer
        = [&](const Result<>& result) { return host.IsCancelled() ? Failure("cancelled", PrintWasCancelled) : result; };
    range.last = std::min(range.last, pages.GetCount());
    if (range.first > range.last)
        return Failure(Str(13395, "The pictures don't fit on the page.").toStdString());
    if (const Result<> usable = CheckQueue(**service, ticket.queue, goesOn); !usable)
        return answer(usable);

    std::unique_ptr<QTemporaryFile> file = MakeFile();
    if (!file->open())
        return CCheckedDevice(*file).Check();
    const Result<std::vector<JpegForPdf>> jpegs = WritePdf(pages, range, *file, host);
    if (!jpegs)
        return Failure(jpegs.error().message, jpegs.error().code);
    if (!jpegs->empty()) {
        std::unique_ptr<QTemporaryFile> finished = MakeFile();
        if (!finished->open())
            return CCheckedDevice(*finished).Check();
        if (const Result<> used = (*service)->UseJpegFiles(PathOf(*file), PathOf(*finished), *jpegs); !used)
            return used;
        file = std::move(finished);
    }
    const Result<int> job = (*service)->Print(PathOf(*file), ticket, goesOn);
    return answer(job ? Result<>() : Failure(job.error().message));
}
