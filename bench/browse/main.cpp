// bench-browse FOLDER [PHOTOS]: lists a folder as a window does, beside find, and scans it into a new catalog, twice;
// with PHOTOS also scans that collection.
//
// FOLDER is filled with 100,000 empty files when it is missing. Listings: the best of three runs.
#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"

#include <QDir>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <fmt/format.h>

#include <fstream>

using namespace Qt::StringLiterals;

namespace {

constexpr int FileCount = 100'000;

void Fill(const QString& folder)
{
    QDir().mkpath(folder);
    for (int i = 0; i < FileCount; ++i)
        std::ofstream(fmt::format("{}/IMG_{:06}.jpg", folder.toStdString(), i * 7919 % FileCount));
}

// A window that only notes when something arrives.
struct Window
    : QObject
    , orv::MessageTarget {
    Window()
    {
        OnMsg<EntriesListedMsg>([this](auto&) { first = std::min(first, Elapsed()); });
        OnMsg<BrowseCompletedMsg>([this](auto& message) {
            first = std::min(first, Elapsed());
            all = Elapsed();
            count = message.job->GetEntries().GetCount();
        });
    }
    ~Window() override { port.Close(); }
    [[nodiscard]] double Elapsed() const { return static_cast<double>(time.nsecsElapsed()) / 1e6; }

    orv::UiPort port{this};
    QElapsedTimer time;
    double first = 1e9, all = 0;
    int count = 0;
};

// Milliseconds for the names, sizes and times of a tree.
double TimeFind(const QString& folder)
{
    QElapsedTimer time;
    time.start();
    QProcess peer;
    peer.setStandardOutputFile(QProcess::nullDevice());
    peer.start(u"find"_s, {folder, u"-printf"_s, u"%f %s %T@\\n"_s});
    peer.waitForFinished(-1);
    return static_cast<double>(time.nsecsElapsed()) / 1e6;
}

double TimeCancel(CBrowseAndScanManager& manager)
{
    QElapsedTimer time;
    time.start();
    manager.CancelAllAndWait();
    return static_cast<double>(time.nsecsElapsed()) / 1e6;
}

void List(CDataManager& data, const QString& folder)
{
    double first = 1e9, all = 1e9, find = 1e9, cancel = 0;
    int count = 0;
    for (int run = 0; run < 3; ++run) {
        find = std::min(find, TimeFind(folder));
        CBrowseAndScanManager manager(data);
        Window window;
        CBrowseParam param;
        param.entries.Add(data.GetEntryForPath(folder));
        window.time.start();
        manager.Browse(param, {window, window.port});
        while (window.all == 0)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        first = std::min(first, window.first);
        all = std::min(all, window.all);
        count = window.count;

        param.reloadFolders = true;
        manager.Browse(param, {window, window.port});
        QThread::msleep(static_cast<unsigned long>(all / 3));
        cancel = std::max(cancel, TimeCancel(manager));
    }
    fmt::print("{} items: first {:.0f} ms (goal 30), all {:.0f} ms (goal 400), cancelled in {:.0f} ms (goal 50); find "
               "{:.0f} ms\n",
        count, first, all, cancel, find);
}

// As a program that has just started. With `cancelAfter` the seconds are those that cancelling takes.
std::pair<int, double> ScanOnce(const QString& catalog, const QString& folder, double cancelAfter = 0)
{
    CDataManager data({catalog});
    if (!data.ConnectCatalog())
        qFatal("%s", qPrintable(data.GetConnectError()));
    CBrowseAndScanManager manager(data);
    CBrowseParam param;
    param.withSubfolders = true;
    param.entries.Add(data.GetEntryForPath(folder));
    QElapsedTimer time;
    time.start();
    const auto seconds = [&] { return static_cast<double>(time.nsecsElapsed()) / 1e9; };
    const auto job = manager.BrowseAndScan({param}, {}, {});
    while (job->GetState() < CFolderEnumJob::State::Finished && (cancelAfter == 0 || seconds() < cancelAfter))
        QThread::msleep(1);
    return {job->GetEntries().GetCount(), cancelAfter == 0 ? seconds() : TimeCancel(manager) / 1000};
}

void Scan(const QString& folder)
{
    const QTemporaryDir catalogs;
    const QString catalog = catalogs.filePath(u"whole"_s);
    const auto [count, first] = ScanOnce(catalog, folder);
    const double second = ScanOnce(catalog, folder).second;
    double cancel = ScanOnce(catalogs.filePath(u"begun"_s), folder, first / 3).second;
    for (const double part : {0.3, 0.6, 0.9})
        cancel = std::max(cancel, ScanOnce(catalog, folder, second * part).second);
    fmt::print("{} items: first scan {:.2f} s (goal 5 for 10,000 photos), second {:.2f} s (goal 2 for 100,000), "
               "cancelled in {:.0f} ms (goal 50); find {:.0f} ms\n",
        count, first, second, cancel * 1000, TimeFind(folder));
}

} // namespace

int main(int argc, char** argv)
{
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = QGuiApplication::arguments();
    if (arguments.size() < 2) {
        fmt::print(stderr, "bench-browse FOLDER [PHOTOS]\n");
        return 2;
    }
    const QString folder = QDir(arguments[1]).absolutePath();
    if (!QDir(folder).exists())
        Fill(folder);
    {
        CDataManager data({});
        List(data, folder);
    }
    Scan(folder);
    if (arguments.size() > 2)
        Scan(QDir(arguments[2]).absolutePath());
    return 0;
}
