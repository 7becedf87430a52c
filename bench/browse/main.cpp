// bench-browse FOLDER [PHOTOS]: lists a folder as a window does, beside find; with PHOTOS also scans that collection
// into a new catalog, twice.
//
// FOLDER is filled with 100,000 empty files when it is missing. The best of three runs each.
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

void List(CDataManager& data, const QString& folder)
{
    double first = 1e9, all = 1e9, find = 1e9, cancel = 0;
    int count = 0;
    for (int run = 0; run < 3; ++run) {
        QElapsedTimer time;
        time.start();
        QProcess peer;
        peer.setStandardOutputFile(QProcess::nullDevice());
        peer.start(u"find"_s, {folder, u"-printf"_s, u"%f %s %T@\\n"_s});
        peer.waitForFinished(-1);
        find = std::min(find, static_cast<double>(time.nsecsElapsed()) / 1e6);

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
        time.restart();
        manager.CancelAllAndWait();
        cancel = std::max(cancel, static_cast<double>(time.nsecsElapsed()) / 1e6);
    }
    fmt::print("{} items: first {:.0f} ms (goal 30), all {:.0f} ms (goal 400), cancelled in {:.0f} ms (goal 50); find "
               "{:.0f} ms\n",
        count, first, all, cancel, find);
}

void Scan(const QString& photos)
{
    const QTemporaryDir catalog;
    for (const char* goal :
        {"first scan  {} items {:.2f} s (goal 5 for 10,000)\n", "second scan {} items {:.2f} s (goal 2)\n"}) {
        CDataManager data({catalog.filePath(u"catalog"_s)});
        if (!data.ConnectCatalog())
            return;
        CBrowseAndScanManager manager(data);
        CBrowseParam param;
        param.withSubfolders = true;
        param.entries.Add(data.GetEntryForPath(photos));
        QElapsedTimer time;
        time.start();
        const auto job = manager.BrowseAndScan(param, {}, {});
        while (job->GetState() < CFolderEnumJob::State::Finished)
            QThread::msleep(1);
        fmt::print(fmt::runtime(goal), job->GetEntries().GetCount(), static_cast<double>(time.elapsed()) / 1000);
    }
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
    if (arguments.size() > 2)
        Scan(QDir(arguments[2]).absolutePath());
    return 0;
}
