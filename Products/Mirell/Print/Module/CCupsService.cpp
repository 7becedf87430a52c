#include "Products/Mirell/Print/Module/CCupsService.h"

#include <cups/cups.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <memory>
#include <optional>

namespace {

using GoesOn = IPrintService::GoesOn;

class CConnection {
public:
    explicit CConnection(const GoesOn& goesOn)
        : m_goesOn(goesOn)
    {
        constexpr int ConnectMs = 3000;
        // Each thread has its callback, and the usual one asks in the terminal. A queue that wants a password is
        // refused with its reason.
        cupsSetPasswordCB2(
            [](const char*, http_t*, const char*, const char*, void*) -> const char* { return nullptr; }, nullptr);
        m_http = httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1, ConnectMs, nullptr);
        if (m_http)
            SetPatience(s_askSeconds);
    }
    ~CConnection() { httpClose(m_http); }
    CConnection(const CConnection&) = delete;
    CConnection& operator=(const CConnection&) = delete;

    [[nodiscard]] http_t* Http() const { return m_http; }

    // Of the last question. What was given up looks like an empty answer.
    [[nodiscard]] auto GetFailure() const
    {
        const char* const said = cupsLastErrorString();
        const std::string text = said ? said : "";
        // Of a connection that broke it may only know "Success", or the answer before.
        const bool isBroken = text.empty() || cupsLastError() <= IPP_STATUS_OK_CONFLICTING
            || std::ranges::any_of(std::array{0, EPIPE, ECONNRESET}, [&](int code) { return text == strerror(code); });
        return HasFailed() || isBroken ? orv::Failure("the print service doesn't answer", ETIMEDOUT)
                                       : orv::Failure(text, int(cupsLastError()));
    }
    // An answer that was cut off looks like an empty one, too.
    [[nodiscard]] bool HasFailed() const
    {
        return !m_http || m_isGivenUp || (httpError(m_http) && cupsLastError() == IPP_STATUS_ERROR_INTERNAL);
    }

    // The next question gets its time, though others were given up.
    void AskOnceMore() { SetPatience(s_askSeconds); }

private:
    using Clock = std::chrono::steady_clock;

    void SetPatience(double seconds)
    {
        httpSetTimeout(
            m_http, seconds, [](http_t*, void* self) { return int(static_cast<CConnection*>(self)->IsWorthWaiting()); },
            this);
    }

    [[nodiscard]] bool IsWorthWaiting()
    {
        constexpr std::chrono::seconds longest(20);
        constexpr std::chrono::duration<double> pause(1.1 * s_askSeconds);
        const Clock::time_point now = Clock::now();
        if (now - m_lastAsked > pause) // it has spoken meanwhile
            m_silentSince = now;
        m_lastAsked = now;
        m_isGivenUp |= (m_goesOn && !m_goesOn()) || now - m_silentSince > longest;
        if (m_isGivenUp)
            SetPatience(0.1); // the library may have more questions
        return !m_isGivenUp;
    }

    static constexpr double s_askSeconds = 2; // an answer that pauses for longer counts as cut off
    const GoesOn m_goesOn;
    http_t* m_http;
    Clock::time_point m_lastAsked, m_silentSince;
    bool m_isGivenUp = false;
};

// The queues of the service; printers that only answer in the network are left out.
class CQueues {
public:
    explicit CQueues(http_t* connection)
        : m_count(connection ? cupsGetDests2(connection, &m_queues) : 0) // without one it would wait for another
    {
    }
    ~CQueues() { cupsFreeDests(m_count, m_queues); }
    CQueues(const CQueues&) = delete;
    CQueues& operator=(const CQueues&) = delete;

    [[nodiscard]] cups_dest_t* begin() const { return m_queues; }
    [[nodiscard]] cups_dest_t* end() const { return m_queues + m_count; }
    [[nodiscard]] cups_dest_t* Find(const std::string& name) const
    {
        return cupsGetDest(name.c_str(), nullptr, m_count, m_queues);
    }

private:
    cups_dest_t* m_queues = nullptr;
    int m_count;
};

std::string GetOption(const cups_dest_t& queue, const char* name)
{
    const char* value = cupsGetOption(name, queue.num_options, queue.options);
    return value ? value : "";
}

std::string FindProblem(const cups_dest_t& queue)
{
    constexpr char Stopped[] = "5";
    const bool isStopped = GetOption(queue, "printer-state") == Stopped;
    if (!isStopped && GetOption(queue, "printer-is-accepting-jobs") != "false")
        return {};
    const std::string message = GetOption(queue, "printer-state-message");
    return !message.empty() ? message : isStopped ? "paused" : "rejecting jobs";
}

class CPrinter {
public:
    CPrinter(const std::string& name, const GoesOn& goesOn)
        : m_connection(goesOn)
        , m_queues(Http())
        , m_queue(Http() ? m_queues.Find(name) : nullptr)
        , m_info(m_queue ? cupsCopyDestInfo(Http(), m_queue) : nullptr, cupsFreeDestInfo)
    {
    }
    [[nodiscard]] bool IsThere() const { return m_info != nullptr; }
    [[nodiscard]] auto GetFailure() const
    {
        return m_connection.HasFailed() || m_queue ? m_connection.GetFailure()
                                                   : orv::Failure("no such printer", ENOENT);
    }
    [[nodiscard]] http_t* Http() const { return m_connection.Http(); }
    [[nodiscard]] cups_dest_t* Queue() const { return m_queue; }
    [[nodiscard]] cups_dinfo_t* Info() const { return m_info.get(); }
    void AskOnceMore() { m_connection.AskOnceMore(); }

    // False: it came out already, or the service doesn't answer.
    bool Withdraw(int job) const { return cupsCancelJob2(Http(), m_queue->name, job, 0) <= IPP_STATUS_OK_CONFLICTING; }

private:
    CConnection m_connection;
    CQueues m_queues;
    cups_dest_t* m_queue;
    std::unique_ptr<cups_dinfo_t, decltype(&cupsFreeDestInfo)> m_info;
};

PrintPaper ToPaper(const CPrinter& printer, cups_size_t& size, unsigned flags)
{
    const char* title = cupsLocalizeDestMedia(printer.Http(), printer.Queue(), printer.Info(), flags, &size);
    return {size.media, title && *title ? title : size.media, size.width, size.length, size.left, size.top, size.right,
        size.bottom};
}

std::string TextOf(ipp_attribute_t* attribute, int index)
{
    if (!attribute)
        return {};
    switch (ippGetValueTag(attribute)) {
    case IPP_TAG_INTEGER:
    case IPP_TAG_ENUM:
        return std::to_string(ippGetInteger(attribute, index));
    case IPP_TAG_KEYWORD:
    case IPP_TAG_NAME:
    case IPP_TAG_NAMELANG:
    case IPP_TAG_TEXT:
    case IPP_TAG_TEXTLANG:
        return ippGetString(attribute, index, nullptr);
    default:
        return {};
    }
}

// For a job whose last answer never came. Empty when the service can't be asked, or has forgotten the job: a printer
// may go on without it.
std::optional<bool> HasDocument(const CPrinter& printer, int job)
{
    cups_job_t* jobs = nullptr;
    const int count = cupsGetJobs2(printer.Http(), &jobs, printer.Queue()->name, 1, CUPS_WHICHJOBS_ALL);
    std::optional<bool> hasDocument;
    for (int i = 0; i < count; ++i)
        if (jobs[i].id == job)
            hasDocument = jobs[i].size > 0;
    cupsFreeJobs(count, jobs);
    return hasDocument;
}

// Empty when nothing is said about the paper.
std::string MediaCollection(const PrintTicket& ticket)
{
    const PrintPaper& paper = ticket.paper;
    std::string text;
    if (!paper.name.empty())
        text = " media-size={x-dimension=" + std::to_string(paper.width)
            + " y-dimension=" + std::to_string(paper.height) + "} media-left-margin=" + std::to_string(paper.left)
            + " media-right-margin=" + std::to_string(paper.right) + " media-top-margin=" + std::to_string(paper.top)
            + " media-bottom-margin=" + std::to_string(paper.bottom);
    for (const char* part : {"media-source", "media-type"})
        if (const auto found = ticket.options.find(part); found != ticket.options.end())
            text += std::string(" ") + part + '=' + found->second;
    return text.empty() ? text : '{' + text.substr(1) + '}';
}

} // namespace

orv::Result<std::vector<PrintQueue>> CCupsService::GetQueues(const GoesOn& goesOn) const
{
    const CConnection connection(goesOn);
    const CQueues all(connection.Http());
    if (connection.HasFailed())
        return connection.GetFailure();
    std::vector<PrintQueue> queues;
    for (const cups_dest_t& queue : all) {
        const unsigned type = unsigned(std::strtoul(GetOption(queue, "printer-type").c_str(), nullptr, 10));
        if (queue.instance || type & (CUPS_PRINTER_DISCOVERED | CUPS_PRINTER_FAX))
            continue;
        const std::string title = GetOption(queue, "printer-info");
        queues.push_back({queue.name, title.empty() ? queue.name : title, queue.is_default != 0, FindProblem(queue)});
    }
    return queues;
}

orv::Result<PrinterFacts> CCupsService::GetFacts(const std::string& queue, const GoesOn& goesOn) const
{
    const CPrinter printer(queue, goesOn);
    if (!printer.IsThere())
        return printer.GetFailure();

    PrinterFacts facts;
    for (const unsigned flags : {unsigned(CUPS_MEDIA_FLAGS_DEFAULT), unsigned(CUPS_MEDIA_FLAGS_BORDERLESS)})
        for (int i = 0; i < cupsGetDestMediaCount(printer.Http(), printer.Queue(), printer.Info(), flags); ++i) {
            cups_size_t size{};
            if (!cupsGetDestMediaByIndex(printer.Http(), printer.Queue(), printer.Info(), i, flags, &size)
                || size.width <= 0 || size.length <= 0 || !strncmp(size.media, "custom_m", 8)) // their limits
                continue;
            const PrintPaper paper = ToPaper(printer, size, flags);
            if (std::ranges::none_of(facts.papers, [&](const PrintPaper& known) {
                    return known.name == paper.name && known.IsBorderless() == paper.IsBorderless();
                }))
                facts.papers.push_back(paper);
        }
    if (cups_size_t size{};
        cupsGetDestMediaDefault(printer.Http(), printer.Queue(), printer.Info(), CUPS_MEDIA_FLAGS_DEFAULT, &size))
        facts.standardPaper = size.media;

    constexpr std::array names{
        "media-type", "print-quality", "media-source", "print-color-mode", "sides", "output-bin"};
    for (const char* name : names) {
        ipp_attribute_t* supported = cupsFindDestSupported(printer.Http(), printer.Queue(), printer.Info(), name);
        const char* title = cupsLocalizeDestOption(printer.Http(), printer.Queue(), printer.Info(), name);
        PrinterOption option{name, title ? title : name, {}, {}};
        for (int i = 0; supported && i < ippGetCount(supported); ++i) {
            const std::string value = TextOf(supported, i);
            const char* text
                = cupsLocalizeDestValue(printer.Http(), printer.Queue(), printer.Info(), name, value.c_str());
            if (!value.empty())
                option.choices.push_back({value, text ? text : value});
        }
        option.standard = TextOf(cupsFindDestDefault(printer.Http(), printer.Queue(), printer.Info(), name), 0);
        if (option.choices.size() > 1)
            facts.options.push_back(std::move(option));
    }
    return facts;
}

orv::Result<int> CCupsService::Print(const std::string& path, const PrintTicket& ticket, const GoesOn& goesOn) const
{
    CPrinter printer(ticket.queue, goesOn);
    if (!printer.IsThere())
        return printer.GetFailure();
    const std::unique_ptr<FILE, int (*)(FILE*)> file(fopen(path.c_str(), "rb"), fclose);
    if (!file)
        return orv::Failure(strerror(errno), errno);

    cups_option_t* options = nullptr;
    int count = 0;
    for (const auto& [name, value] : ticket.options)
        if (name != "media-source" && name != "media-type")
            count = cupsAddOption(name.c_str(), value.c_str(), count, &options);
    count = cupsAddIntegerOption("copies", std::max(ticket.copies, 1), count, &options);
    if (const std::string media = MediaCollection(ticket); !media.empty())
        count = cupsAddOption("media-col", media.c_str(), count, &options);
    const std::unique_ptr<cups_option_t, std::function<void(cups_option_t*)>> owner(
        options, [count](cups_option_t* all) { cupsFreeOptions(count, all); });

    http_t* const http = printer.Http();
    int job = 0;
    if (cupsCreateDestJob(http, printer.Queue(), printer.Info(), &job, ticket.title.c_str(), count, options)
        > IPP_STATUS_OK_CONFLICTING)
        return printer.GetFailure();
    const auto giveUp = [&](auto failure) {
        printer.Withdraw(job);
        return failure;
    };
    if (cupsStartDestDocument(
            http, printer.Queue(), printer.Info(), job, ticket.title.c_str(), CUPS_FORMAT_PDF, 0, nullptr, 1)
        != HTTP_STATUS_CONTINUE)
        return giveUp(printer.GetFailure());
    std::vector<char> buffer(1 << 18);
    while (const size_t length = fread(buffer.data(), 1, buffer.size(), file.get())) {
        if (cupsWriteRequestData(http, buffer.data(), length) != HTTP_STATUS_CONTINUE)
            return giveUp(printer.GetFailure());
        if (goesOn && !goesOn())
            return giveUp(orv::Failure("cancelled", ECANCELED));
    }
    if (ferror(file.get()))
        return giveUp(orv::Failure(strerror(errno), errno));
    // Not cupsFinishDestDocument: when there is no answer, it repeats the one before.
    const std::unique_ptr<ipp_t, decltype(&ippDelete)> answer(cupsGetResponse(http, "/"), ippDelete);
    const auto failure = printer.GetFailure(); // the next question forgets it
    printer.AskOnceMore();
    if (goesOn && !goesOn() && printer.Withdraw(job))
        return orv::Failure("cancelled", ECANCELED);
    const std::optional<bool> isTaken = answer
        ? std::optional(ippGetStatusCode(answer.get()) <= IPP_STATUS_OK_CONFLICTING)
        : HasDocument(printer, job);
    if (!isTaken)
        return orv::Failure("the print service broke off", EINPROGRESS);
    return *isTaken ? orv::Result<int>(job) : giveUp(failure);
}

const IPrintService* orv_print_query()
{
    static const CCupsService s_service;
    return &s_service;
}
