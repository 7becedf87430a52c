#include "Products/Mirell/Print/Run/PrintRun.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Print/Printer/PrintService.h"
#include "Products/Mirell/Print/Run/CPagePictures.h"

#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryFile>

#include <sys/mman.h>

#include <map>
#include <span>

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

tl::unexpected<Error> CantWrite(const QString& problem)
{
    return Failure(Str(167119, "The pages can't be written to the folder “%1”: %2. Make room there, then try again.")
                       .arg(ToDisplayName(GetKnownFolder(KnownFolder::Temporary)), problem)
                       .toStdString());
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
        return m_problem.isEmpty() ? Result<>() : CantWrite(m_problem);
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
        return tl::unexpected(DescribePrintFailure({{}, ENOENT}));
    return queue->problem.empty() ? Result<>()
                                  : Failure(Str(167101, "This printer is paused or takes no jobs: %1")
                                                .arg(QString::fromStdString(queue->problem))
                                                .toStdString());
}

// A document of one page. It lies in a file without a name, of which only the memory is left that shows it: thousands
// of pages would be too many open files.
class CPdfPage {
public:
    CPdfPage() = default;
    ~CPdfPage()
    {
        if (!m_bytes.empty())
            munmap(m_bytes.data(), m_bytes.size());
    }
    CPdfPage(const CPdfPage&) = delete;
    CPdfPage& operator=(const CPdfPage&) = delete;

    Result<> Take(const QFile& file)
    {
        const auto length = size_t(file.size());
        void* const bytes = mmap(nullptr, length, PROT_READ, MAP_SHARED, file.handle(), 0);
        if (bytes == MAP_FAILED)
            return Failure(qt_error_string(errno).toStdString());
        m_bytes = {static_cast<char*>(bytes), length};
        return {};
    }
    [[nodiscard]] std::string_view GetBytes() const { return {m_bytes.data(), m_bytes.size()}; }

private:
    std::span<char> m_bytes;
};

// Long prints go to the printer in several jobs: the first pages lie in the tray while the last ones are made, and the
// disk never holds all of them. Not where the printer has to know the whole.
int GetPagesInJob(const PrintTicket& ticket)
{
    constexpr int most = 48; // even, for both sides of the paper
    const auto is = [&ticket](const char* option, const char* usual) {
        const auto found = ticket.options.find(option);
        return found == ticket.options.end() || found->second == usual;
    };
    return ticket.copies == 1 && is("number-up", "1") && is("outputorder", "normal") ? most : INT_MAX;
}

} // namespace

Result<> WritePdfPage(const CPrintPages& pages, const PrintPage& page, const PrintGrounds& grounds,
    const PrintPictureSource& picture, QFile& file)
{
    constexpr double PointsInInch = 72;
    const PrintSetup& setup = pages.Setup();
    CCheckedDevice device(file);
    QPdfWriter writer(&device);
    writer.setCreator(u"MirellDesk"_s);
    writer.setTitle(Str(13332, "Pictures"));
    writer.setResolution(PrintSetup::UnitsPerInch);
    writer.setPageSize(QPageSize(setup.paper * PointsInInch, QPageSize::Point, {}, QPageSize::ExactMatch));
    writer.setPageMargins({});
    QPainter painter(&writer);
    painter.setRenderHint(QPainter::LosslessImageRendering);
    PaintPrintPage(painter, pages, page, grounds, picture);
    painter.end();
    return device.Check();
}

Result<> PrintPages(const CPrintPages& pages, PageRange range, const PrintTicket& ticket, IBatchHost& host)
{
    const Result<const IPrintService*> service = GetPrintService();
    if (!service)
        return Failure(service.error().message);
    const auto goesOn = [&] { return !host.IsCancelled(); };
    const auto answer = [&](const Result<>& result) -> Result<> {
        const bool isCancelled = !result && result.error().code != EINPROGRESS && host.IsCancelled();
        return isCancelled ? Failure("cancelled", PrintWasCancelled) : result;
    };
    range.last = std::min(range.last, pages.GetCount());
    if (range.first > range.last)
        return Failure(Str(13395, "The pictures don't fit on the page.").toStdString());
    if (const Result<> usable = CheckQueue(**service, ticket.queue, goesOn); !usable)
        return answer(usable);

    const PrintGrounds grounds = LoadPrintGrounds(pages.Setup().sheet);
    const int pagesInJob = GetPagesInJob(ticket);
    CPagePictures pictures(pages, range, host);
    std::map<int, CPdfPage> made; // that aren't sent yet
    for (int number = range.first; number <= range.last; ++number)
        made[number];
    int next = range.first; // that the printer doesn't have

    const auto paint = [&](const PrintPage& page, const PrintPictureSource& picture) -> Result<> {
        const std::unique_ptr<QTemporaryFile> file = MakeFile();
        if (!file->open())
            return CCheckedDevice(*file).Check();
        const Result<> written = WritePdfPage(pages, page, grounds, picture, *file);
        return written ? made.at(page.number).Take(*file) : written;
    };
    const auto send = [&](int count) -> Result<> {
        std::vector<std::string_view> documents;
        for (auto page = made.begin(); int(documents.size()) < count; ++page)
            documents.push_back(page->second.GetBytes());
        const std::unique_ptr<QTemporaryFile> job = MakeFile();
        if (!job->open())
            return CCheckedDevice(*job).Check();
        if (const Result<> joined = (*service)->Join(documents, PathOf(*job), pictures.GetJpegFiles()); !joined)
            return joined.error().code > 0 ? CantWrite(QString::fromStdString(joined.error().message)) : joined;
        made.erase(made.begin(), std::next(made.begin(), count));
        if (const Result<int> sent = (*service)->Print(PathOf(*job), ticket, goesOn); !sent)
            return tl::unexpected(DescribePrintFailure(sent.error()));
        next += count;
        return {};
    };
    const Result<> printed = answer(pictures.ForEachPage(paint, [&](int last) -> Result<> {
        for (int ready = last - next + 1; ready >= pagesInJob || (last == range.last && ready > 0);
             ready = last - next + 1)
            if (const Result<> sent = send(std::min(ready, pagesInJob)); !sent)
                return sent;
        return {};
    }));
    if (printed || next == range.first)
        return printed;
    const bool isCancelled = printed.error().code == PrintWasCancelled;
    QString reason = QString::fromStdString(printed.error().message);
    if (!reason.endsWith(u'.')) // the print service's own words
        reason += u'.';
    return Failure(
        (isCancelled ? Str(167128, "Printing has stopped, but the pages before page %1 have").arg(next)
                     : Str(167129, "%1 The pages before page %2 have been sent to the").arg(reason).arg(next))
            .toStdString(),
        isCancelled ? EINPROGRESS : printed.error().code);
}
