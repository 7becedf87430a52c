// IPrintService: the desktop's print queues. It knows no Qt, and lets no exception out.
//
// All of it asks the print service and may take seconds: never on the window's thread. While the service is silent
// `goesOn` is asked every two seconds; false gives up. Any number of threads may call it. PrintService.h is what
// others use.
#pragma once

#include "Common/Base/Result.h"

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

struct PrintQueue {
    std::string name, title;
    bool isDefault = false;
    std::string problem = {}; // why it prints nothing now: it was stopped, or takes no jobs
};

// Lengths are hundredths of a millimetre. Nothing can be printed within the margins.
struct PrintPaper {
    std::string name, title;
    int width = 0, height = 0;
    int left = 0, top = 0, right = 0, bottom = 0;

    [[nodiscard]] bool IsBorderless() const { return left + top + right + bottom == 0; }
};

// What a printer lets people choose: paper type, quality, tray.
struct PrinterOption {
    struct Choice {
        std::string value, title;
    };
    std::string name, title;
    std::vector<Choice> choices;
    std::string standard;
};

struct PrinterFacts {
    std::vector<PrintPaper> papers;
    std::string standardPaper;
    std::vector<PrinterOption> options;
};

struct PrintTicket {
    std::string queue, title;
    PrintPaper paper = {}; // without a name: as the document says
    int copies = 1;
    std::map<std::string, std::string> options = {}; // by the names of PrinterOption, and any other that jobs have
};

// A picture of a PDF file that was drawn as a stand-in of this size, and the file whose bytes take its place.
struct JpegForPdf {
    int standInWidth = 0;
    std::string path;
    int width = 0, height = 0, channels = 3;
    std::string profile; // the content of its colour profile; empty: the usual colours
};

class IPrintService {
public:
    using GoesOn = std::function<bool()>;
    [[nodiscard]] virtual orv::Result<std::vector<PrintQueue>> GetQueues(const GoesOn& goesOn) const = 0;
    [[nodiscard]] virtual orv::Result<PrinterFacts> GetFacts(const std::string& queue, const GoesOn& goesOn) const = 0;

    // The job's number, once the service has the whole document. Failures are the service's own words; ENOENT: there is
    // no such queue any more; EINPROGRESS: nobody knows whether it will be printed.
    [[nodiscard]] virtual orv::Result<int> Print(
        const std::string& path, const PrintTicket& ticket, const GoesOn& goesOn) const = 0;

    // Makes one document of several, which lie in memory, and puts the JPEG files into it.
    [[nodiscard]] virtual orv::Result<> Join(const std::vector<std::string_view>& documents,
        const std::string& finished, const std::vector<JpegForPdf>& files) const = 0;

protected:
    ~IPrintService() = default;
};

extern "C" __attribute__((visibility("default"))) const IPrintService* orv_print_query();
