// bench-import FOLDER [WORK]: imports all pictures of the folder, renamed by their date, until each was read back from
// the disk; beside rsync -a --fsync, which reads nothing back. Best of three runs. WORK is a folder on a real disk,
// where the copies go.
//
// bench-import archive FOLDER [WORK]: a ZIP file of the folder: its first screen of thumbnails beside those of the same
// files in the folder, as a person gets them who opens it from a listing; and renaming a picture in it beside cp and
// sync of the file.
#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/ThumbnailMaker.h"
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
#include <thread>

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

constexpr int FirstScreen = 40, Threads = 4;

double ShowFirstScreen(CDataManager& data, const QString& folder, const QStringList& names)
{
    QElapsedTimer time;
    time.start();
    CDirRefTable all;
    data.GetEntryForPath(folder)->EnumerateChildren(all);
    std::atomic<qsizetype> next = 0;
    std::vector<std::jthread> workers;
    for (int i = 0; i < Threads; ++i)
        workers.emplace_back([&] {
            for (qsizetype n = next++; n < names.size(); n = next++)
                if (MakeThumbnail(*data.GetEntryForPath(folder + u'/' + names[n]), {143, 98}, {}).isNull())
                    fmt::print("{} has none\n", names[n].toStdString());
        });
    workers.clear();
    return double(time.nsecsElapsed()) / 1e9;
}

int MeasureArchive(const QString& folder, const QString& work)
{
    orv::CArchives::Start();
    const QTemporaryDir place(work + u"/archive-XXXXXX"_s);
    const QString zip = place.filePath(u"pictures.zip"_s);
    const QStringList names = QDir(folder).entryList(QDir::Files, QDir::Name);
    std::vector<orv::ContainedChange> changes;
    for (const QString& name : names)
        changes.push_back({orv::ContainedChange::Kind::Add, name, folder + u'/' + name});
    if (const auto made = orv::CArchives::Get().Create(zip, changes, {}); !made)
        return fmt::print("{}\n", made.error().message), 1;

    const QStringList seen = names.first(std::min<qsizetype>(names.size(), FirstScreen));
    std::vector<double> inFolder, inZip;
    for (int run = 0; run < 5; ++run) {
        CDataManager data({});
        inFolder.push_back(ShowFirstScreen(data, folder, seen));
        orv::CArchives::Get().ForgetBelow(place.path());
        CDirRefTable listing;
        data.GetEntryForPath(place.path())->EnumerateChildren(listing);
        std::this_thread::sleep_for(std::chrono::seconds(1)); // a person has to find it
        const std::jthread firstClick([&] { static_cast<void>(orv::CArchives::Get().List(zip)); });
        std::this_thread::sleep_for(std::chrono::milliseconds(150)); // until the second one
        inZip.push_back(ShowFirstScreen(data, place.filePath(u"pictures.zip"_s), seen));
    }
    const double first = inZip.front();
    for (std::vector<double>* times : {&inFolder, &inZip})
        std::ranges::sort(*times);
    fmt::print("listed, and {} thumbnails of {}: {:.0f} ms, the first time {:.0f}; in the folder {:.0f} ms; {:.2f} x\n",
        seen.size(), names.size(), inZip[2] * 1000, first * 1000, inFolder[2] * 1000, inZip[2] / inFolder[2]);

    QString name = names.last();
    const auto rename = [&](const QString&) {
        const QString other = name + u'x';
        const orv::ContainedChange change{orv::ContainedChange::Kind::Rename, name, {}, other};
        if (const auto renamed = orv::CArchives::Get().Apply(zip, {&change, 1}); !renamed)
            fmt::print("{}\n", renamed.error().message);
        name = other;
    };
    const double ours = Measure(work, rename);
    const double peer = Measure(work, [&](const QString& target) {
        QProcess::execute(u"cp"_s, {zip, target});
        QProcess::execute(u"sync"_s, {target + u"/pictures.zip"_s});
    });
    fmt::print("renaming one in {} MB: {:.2f} s; cp and sync {:.2f} s; {:.2f} x\n", QFileInfo(zip).size() >> 20, ours,
        peer, ours / peer);
    return 0;
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    QStringList arguments = QGuiApplication::arguments();
    const bool ofArchive = arguments.removeOne(u"archive"_s);
    if (arguments.size() < 2)
        return fmt::print("bench-import [archive] FOLDER [WORK]\n"), 2;
    const QString source = QDir(arguments[1]).absolutePath();
    const QString work = arguments.value(2, QDir::currentPath());

    if (ofArchive)
        return MeasureArchive(source, work);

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
