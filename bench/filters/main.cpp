// Times every filter on 24 megapixels beside vips and gegl, where those are installed, and shows what the filters do.
//
//   bench-filters PHOTO [NAME...]                  the times; of the filters or families with these names only
//   bench-filters PHOTO --sheets FOLDER [NAME...]  contact sheets: each result, its preview, and a part at 1:1
//
// "NAME:Key=1,Other=2" changes settings. Our times include copying an uncompressed file, as the peers read and write
// one.
#include "Common/PImage/Convert.h"
#include "Common/PImage/Scaling.h"
#include "Common/PImage/Tests/AllFilters.h"

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <malloc.h>
#include <sys/resource.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr QSize Whole(6000, 4000), Fitted(1620, 1080);

struct Cost {
    double ms = 0, processorMs = 0; // the second says more on a busy machine
};

template<typename Work>
Cost CostOf(const Work& work)
{
    const auto processorMs = [] {
        double sum = 0;
        for (const int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
            rusage usage{};
            getrusage(who, &usage);
            sum += double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) * 1e3
                + double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e3;
        }
        return sum;
    };
    const double before = processorMs();
    QElapsedTimer timer;
    timer.start();
    work();
    return {double(timer.nsecsElapsed()) / 1e6, processorMs() - before};
}

// The most that the program has held since the last call.
int TakePeakMegabytes()
{
    QFile status(u"/proc/self/status"_s), marks(u"/proc/self/clear_refs"_s);
    const QByteArray text = status.open(QFile::ReadOnly) ? status.readAll() : QByteArray();
    malloc_trim(0);
    if (marks.open(QFile::WriteOnly))
        marks.write("5");
    return text.mid(text.indexOf("VmHWM:") + 6, 12).replace("k", "").replace("B", "").trimmed().toInt() / 1024;
}

CDIBPtr Preview(const FilterCase& test, const CDIBPtr& small, const CDIBPtr& whole)
{
    const auto params = test.params->Clone();
    params->m_pixelScale = float(small->GetWidth()) / float(whole->GetWidth());
    return test.filter->Apply(small, *params);
}

Cost Peer(const QString& program, const QStringList& arguments)
{
    int code = 0;
    const Cost cost = CostOf([&] { code = QProcess::execute(program, arguments); });
    std::printf(
        "%s %s: ", qPrintable(program), qPrintable(arguments.filter(QRegularExpression(u"^[^/]"_s)).join(u' ')));
    code == 0 ? std::printf("%.0f ms, %.0f ms of processor\n", cost.ms, cost.processorMs)
              : std::printf("not installed\n");
    return code == 0 ? cost : Cost();
}

void Time(const CDIBPtr& picture, const std::vector<FilterCase>& cases, bool withPeers)
{
    const QTemporaryDir folder;
    const QString in = folder.filePath(u"in.ppm"_s), out = folder.filePath(u"out.ppm"_s);
    ToQImage(picture).save(in);
    const Cost files = CostOf([&] { QFile::copy(in, out); });
    Cost sharpen, denoise, other;
    if (withPeers) {
        sharpen = Peer(u"vips"_s, {u"sharpen"_s, in, out, u"--sigma"_s, u"2"_s});
        denoise = Peer(u"gegl"_s, {in, u"-o"_s, out, u"--"_s, u"noise-reduction"_s, u"iterations=4"_s});
        other = Peer(u"gegl"_s, {in, u"-o"_s, out, u"--"_s, u"motion-blur-linear"_s, u"length=50"_s});
    }
    const CDIBPtr small = IP_Resize(picture, Fitted, ResizeKind::Average);
    std::printf("%-22s %7s %10s %8s %6s %8s %10s %10s\n", "", "ms", "processor", "of goal", "MB", "stops ms",
        "preview ms", "processor");
    for (const FilterCase& test : cases) {
        TakePeakMegabytes();
        // It can stop whenever it reports.
        QElapsedTimer silence;
        qint64 longest = 0;
        test.params->m_progress = [&](int, int) { return (longest = std::max(longest, silence.restart())) >= 0; };
        silence.start();
        const Cost cost = CostOf([&] { (void)test.filter->Apply(picture, *test.params); });
        test.params->m_progress(1, 1);
        test.params->m_progress = {};
        const int megabytes = TakePeakMegabytes();
        const Cost preview = CostOf([&] { (void)Preview(test, small, picture); });
        const std::string_view name = test.name;
        const double goal = name.starts_with("sharpen") ? sharpen.ms
            : name.starts_with("denoise")               ? denoise.ms / 2
                                                        : other.ms / 2;
        std::printf("%-22s %7.0f %10.0f %8.2f %6d %8lld %10.0f %10.0f\n", test.name, cost.ms + files.ms,
            cost.processorMs + files.processorMs, goal > 0 ? (cost.ms + files.ms) / goal : 0, megabytes, longest,
            preview.ms, preview.processorMs);
        std::fflush(stdout);
    }
}

void MakeSheets(const CDIBPtr& picture, const std::vector<FilterCase>& cases, const QString& folder)
{
    constexpr QSize tile(324, 216);
    constexpr int columns = 2, rows = 7;
    const CDIBPtr small = IP_Resize(picture, picture->GetSize() / 3, ResizeKind::Average);
    QImage sheet(3 * columns * tile.width(), rows * tile.height(), QImage::Format_RGB32);
    for (int index = 0; const FilterCase& test : cases) {
        if (index % (columns * rows) == 0)
            sheet.fill(Qt::gray);
        const QImage result = ToQImage(test.filter->Apply(picture, *test.params));
        const auto fitted
            = [&](const QImage& image) { return image.scaled(tile, Qt::KeepAspectRatio, Qt::SmoothTransformation); };
        QPainter painter(&sheet);
        painter.translate(index % columns * 3 * tile.width(), index / columns % rows * tile.height());
        painter.drawImage(0, 0, fitted(result));
        painter.drawImage(tile.width(), 0, fitted(ToQImage(Preview(test, small, picture))));
        painter.drawImage(
            2 * tile.width(), 0, result.copy({QPoint(result.width() * 2 / 5, result.height() * 2 / 5), tile}));
        painter.fillRect(0, 0, tile.width(), 16, Qt::white);
        painter.drawText(3, 12, QString::fromUtf8(test.name));
        painter.end();
        sheet.save(u"%1/filters-%2.jpg"_s.arg(folder).arg(index++ / (columns * rows) + 1), nullptr, 90);
    }
}

std::vector<FilterCase> CasesNamed(std::span<char*> names)
{
    std::vector<FilterCase> cases;
    for (const char* name : names) {
        const QStringList parts = QString::fromUtf8(name).split(u':');
        for (FilterCase& test : AllFilters()) {
            if (parts[0] != QLatin1StringView(test.name) && parts[0] != QLatin1StringView(test.family))
                continue;
            for (const QString& setting : parts.value(1).split(u',', Qt::SkipEmptyParts))
                if (!test.params->SetNumber(
                        setting.section(u'=', 0, 0).toStdString(), setting.section(u'=', 1).toDouble()))
                    qWarning("%s has no setting %s", test.name, qPrintable(setting));
            test.name = parts.size() > 1 ? name : test.name;
            cases.push_back(test);
        }
    }
    return cases;
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    const CDIBPtr photo = IP_ConvertPixelFormat(FromQImage(QImage(arguments.value(1))), FormatBGR24);
    if (!photo) {
        std::fputs("usage: bench-filters PHOTO [--sheets FOLDER] [NAME...]\n", stderr);
        return 2;
    }
    const bool makesSheets = arguments.value(2) == u"--sheets";
    const int firstName = std::min(makesSheets ? 4 : 2, argc);
    const std::vector<FilterCase> cases = firstName < argc ? CasesNamed({argv + firstName, argv + argc}) : AllFilters();
    if (makesSheets)
        MakeSheets(photo, cases, arguments.value(3));
    else
        Time(IP_Resample(photo, Whole), cases, firstName == argc);
}
