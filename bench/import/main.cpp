// bench-import FOLDER [WORK]: imports all pictures of the folder, renamed by their date, until each was read back from
// the disk; beside rsync -a --fsync, which reads nothing back. Best of three runs. WORK is a folder on a real disk,
// where the copies go.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Products/Mirell/Import/Run/CImporter.h"
#include "Products/Mirell/Import/Source/CFolderImportController.h"

#include <QDir>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <fmt/format.h>

#include <fstream>

using namespace Qt::StringLiterals;

namespace {

double GetHighestMemory() // of this program, in megabytes
{
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:"))
            return std::stod(line.substr(6)) / 1024;
    return 0;
}

double Measure(const QString& work, const std::function<void(const QString& target)>& copy)
{
    double best = 1e9;
    for (int run = 0; run < 3; ++run) {
        const QTemporaryDir target(work + u"/import-XXXXXX"_s);
        QProcess::execute(u"sync"_s);
        QElapsedTimer time;
        time.start();
        copy(target.path());
        best = std::min(best, double(time.nsecsElapsed()) / 1e9);
    }
    return best;
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = QGuiApplication::arguments();
    if (arguments.size() < 2)
        return fmt::print("bench-import FOLDER [WORK]\n"), 2;
    const QString source = QDir(arguments[1]).absolutePath();
    const QString work = arguments.value(2, QDir::currentPath());

    CDataManager data({});
    const auto controller = std::make_shared<CFolderImportController>(data, source);
    const auto items = controller->CollectItems([](int) { return true; }).value().items;
    uint64_t bytes = 0;
    for (const ImportItem& item : items)
        bytes += item.size;
    const double before = GetHighestMemory();

    const double ours = Measure(work, [&](const QString& target) {
        CImportSession session(data);
        session.source = {ImportSource::Kind::Card, target, {}}; // another card each time
        session.controller = controller;
        session.items = items;
        session.settings.destination = target;
        session.settings.turnsUpright = false;
        session.namePattern = u"<Image:Date taken> ###"_s;
        CImporter(session, [] { return true; }).Run();
        for (const auto& problem : session.GetOutcome().problems)
            fmt::print("{}: {}\n", problem.name.toStdString(), problem.problem.toStdString());
    });
    const double peer = Measure(work, [&](const QString& target) {
        QProcess::execute(u"rsync"_s, {u"-a"_s, u"--fsync"_s, source + u'/', target});
    });
    fmt::print("{} files, {} MB: {:.2f} s, {:.0f} MB more memory; rsync {:.2f} s; {:.2f} x\n", items.size(),
        bytes >> 20, ours, GetHighestMemory() - before, peer, ours / peer);
    return 0;
}
