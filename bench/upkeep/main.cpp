// bench-upkeep WORK [NAME]: backups, duplicates, the Dashboard's figures and imports of a large catalog, each beside a
// peer. WORK is a folder on a real disk; the first run fills it: 20,000 files with 2 GB, and 100,000 assets. With a
// name ("duplicates"): only that one.
#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Backup/Engine/CBackup.h"
#include "Products/Mirell/Backup/Engine/CRestore.h"
#include "Products/Mirell/Dashboard/Figures/CStatisticsDataManager.h"
#include "Products/Mirell/Duplicates/Engine/CDFinder.h"
#include "Products/Mirell/Maintenance/Engine/ExchangeRun.h"

#include <QDir>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QProcess>
#include <QRegularExpression>

#include <fmt/format.h>

#include <fstream>
#include <random>

using namespace Qt::StringLiterals;

namespace {

constexpr int FileCount = 20'000, AlikeCount = 2'000, FileSize = 100'000, AssetCount = 100'000;
constexpr qsizetype BeginningSize = 80'000;

double Seconds(const std::function<void()>& work)
{
    QElapsedTimer time;
    time.start();
    work();
    return double(time.nsecsElapsed()) / 1e9;
}

double GetMemory(const char* name) // of this program, in megabytes
{
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with(name))
            return std::stod(line.substr(line.find(':') + 1)) / 1024;
    return 0;
}

QByteArray RunPeer(const QString& program, const QStringList& arguments)
{
    QProcess peer;
    peer.setProcessChannelMode(QProcess::MergedChannels);
    peer.start(program, arguments);
    if (!peer.waitForStarted() || !peer.waitForFinished(-1) || peer.exitCode() != 0)
        qFatal("%s fails: %s", qPrintable(program), peer.readAll().constData());
    return peer.readAll();
}

void Tell(const char* what, double ours, double peer, double goal, double memoryBefore)
{
    const double ratio = ours / peer;
    fmt::print("{:28} {:8.2f} s   peer {:8.2f} s   {:5.2f} x   goal {:4.1f} x   {:4.0f} MB more   {}\n", what, ours,
        peer, ratio, goal, GetMemory("VmHWM") - memoryBefore, ratio <= goal ? "" : "TOO SLOW");
}

class CBench {
public:
    explicit CBench(const QString& work)
        : m_work(work)
        , m_files(work + u"/files"_s)
        , m_catalog(work + u"/catalog"_s)
    {
    }

    // Every tenth file is there twice; every tenth other one begins like its neighbours.
    void MakeFiles() const
    {
        std::mt19937_64 random(1);
        QByteArray bytes(FileSize, 0), beginning;
        const auto fill = [&](qsizetype from) {
            for (qsizetype i = from; i + 8 <= bytes.size(); i += 8)
                *reinterpret_cast<uint64_t*>(bytes.data() + i) = random();
        };
        fill(0);
        beginning = bytes.first(BeginningSize);
        for (int i = 0; i < FileCount; ++i) {
            const bool isAlike = i < AlikeCount;
            if (isAlike)
                std::ranges::copy(beginning, bytes.begin());
            if (i % 10 != 9)
                fill(isAlike ? BeginningSize : 0);
            const QString folder = m_files + u"/%1"_s.arg(i / 500);
            QDir().mkpath(folder);
            QFile file(folder + u"/IMG_%1.jpg"_s.arg(i));
            if (!file.open(QIODevice::WriteOnly) || file.write(isAlike ? bytes : bytes.first(FileSize - i % 997)) < 0)
                qFatal("no file can be written there");
        }
    }

    void Prepare()
    {
        if (!QDir(m_files).exists()) {
            MakeFiles();
            RunPeer(
                QCoreApplication::applicationDirPath() + u"/bench-catalog"_s, {m_catalog, QString::number(AssetCount)});
        }
        m_data = std::make_unique<CDataManager>(DataManagerInit{m_catalog});
        if (!m_data->ConnectCatalog())
            qFatal("the catalog can't be opened: %s", qPrintable(m_data->GetConnectError()));
        CDirRefTable entries;
        CBrowseAndScanManager::BrowsePath(*m_data, m_files, entries, true);
        CBrowseAndScanManager::ScanEntries(*m_data, entries, {});
    }

    void Duplicates() const
    {
        const auto peer = [&] { RunPeer(u"jdupes"_s, {u"-r"_s, u"-q"_s, m_files}); };
        peer(); // both read from memory
        const double before = GetMemory("VmRSS");
        size_t groups = 0;
        const double ours = Seconds([&] {
            const CDFinder::Progress go = [](CDFinder::Step, double) { return true; };
            CDFinder finder;
            if (!finder.AddListItems({{m_files, true}}, 0, go) || !finder.FindDupes(go))
                qFatal("the search was cancelled");
            groups = finder.GetGroups().size();
        });
        Tell(fmt::format("duplicates ({} groups)", groups).c_str(), ours, Seconds(peer), 1.5, before);
    }

    void Dashboard() const
    {
        const QString program = QCoreApplication::applicationDirPath() + u"/bench-catalog"_s;
        const QString told
            = QString::fromUtf8(RunPeer(program, {m_catalog, QString::number(AssetCount), u"everything"_s}));
        const double everything = QRegularExpression(uR"(([\d.]+) ms)"_s).match(told).captured(1).toDouble() / 1000;
        const double before = GetMemory("VmRSS");
        CStatisticsDataManager figures(*m_data);
        const double ours = Seconds([&] {
            figures.Refresh();
            while (figures.IsUpdating())
                QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        });
        Tell("Dashboard", ours, everything, 5, before);
    }

    void Backup()
    {
        const QString target = m_work + u"/backups"_s, repository = m_work + u"/restic"_s,
                      restored = m_work + u"/restored"_s;
        for (const QString& old : {target, repository, restored})
            QDir(old).removeRecursively();
        QDir().mkpath(target);
        qputenv("RESTIC_PASSWORD", "bench");
        CBackupInfo info;
        info.name = u"Bench"_s;
        info.rootFlags = BackupFlag::AllThumbnails | BackupFlag::Images | BackupFlag::FromFolder;
        info.rootFolderPath = m_files;
        info.backupPath = target;
        double before = GetMemory("VmRSS");
        BackupReport report;
        const double ours = Seconds(
            [&] { report = CBackup(*m_data->GetDatabase(), info, 0).Run([](BackupStep, double) { return true; }); });
        if (!report.isDone)
            qFatal("no backup: %s", qPrintable(report.failure));
        RunPeer(u"restic"_s, {u"-r"_s, repository, u"init"_s});
        const double peer = Seconds([&] {
            RunPeer(u"restic"_s, {u"-r"_s, repository, u"backup"_s, m_files, m_catalog});
            RunPeer(u"restic"_s, {u"-r"_s, repository, u"check"_s, u"--read-data"_s});
        });
        Tell("backup, proved", ours, peer, 1, before);

        // Everything is lost, and comes back.
        m_data.reset();
        QDir().rename(m_files, m_work + u"/files before"_s);
        struct Host final : IRestoreHost {
            bool OnProgress(RestoreStep, double) override { return true; }
            bool AskForDisks(std::vector<OldDisk>&) override { return true; }
        } host;
        before = GetMemory("VmRSS");
        RestoreReport back;
        const double restoring = Seconds([&] { back = CRestore(m_catalog, report.unit).Run(host); });
        if (!back.isDone || !back.notRestored.isEmpty())
            qFatal("not restored: %s %s", qPrintable(back.failure), qPrintable(back.notRestored.value(0)));
        QDir(m_work + u"/files before"_s).removeRecursively();
        const double peerRestoring = Seconds([&] {
            RunPeer(
                u"restic"_s, {u"-r"_s, repository, u"restore"_s, u"latest"_s, u"--target"_s, restored, u"--verify"_s});
        });
        Tell("restore", restoring, peerRestoring, 1.5, before);
    }

    void Import() const
    {
        const QString out = m_work + u"/exported"_s;
        QDir(out).removeRecursively();
        const StepProgress go = [](int, double) { return true; };
        const AskForDisks agree = [](std::vector<OldDisk>&) { return true; };
        const CDatabaseAccess& database = *m_data->GetDatabase();
        if (const auto report = RunExport(*m_data->GetDatabase(), {.folder = out, .name = u"Gift"_s, .what = {}}, go);
            !report.isDone)
            qFatal("not exported: %s", qPrintable(report.failure));
        const double before = GetMemory("VmRSS");
        ExchangeReport report;
        const double ours
            = Seconds([&] { report = RunImport(*m_data->GetDatabase(), {.source = out + u"/Gift"_s}, agree, go); });
        if (!report.isDone)
            qFatal("not imported: %s", qPrintable(report.failure));
        const double check = Seconds([&] {
            RunPeer(QCoreApplication::applicationDirPath() + u"/dbfdump"_s, {u"--check"_s, database.GetPath()});
        });
        Tell("import", ours, check, 15, before);
    }

private:
    const QString m_work, m_files, m_catalog;
    std::unique_ptr<CDataManager> m_data;
};

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = QGuiApplication::arguments();
    if (arguments.size() < 2)
        return fmt::print("bench-upkeep WORK [duplicates|dashboard|backup|import]\n"), 2;
    CBench bench(QDir(arguments[1]).absolutePath());
    const std::pair<QString, std::function<void()>> all[]
        = {{u"duplicates"_s, [&] { bench.Duplicates(); }}, {u"dashboard"_s, [&] { bench.Dashboard(); }},
            {u"backup"_s, [&] { bench.Backup(); }}, {u"import"_s, [&] { bench.Import(); }}};
    for (const auto& [name, run] : all)
        if (arguments.size() == 2) { // after some of them a program has to start again
            QProcess::execute(arguments[0], {arguments[1], name});
        } else if (name == arguments[2]) {
            bench.Prepare();
            run();
        }
    return 0;
}
