// cataloger: a catalog without the program around it.
//
//     cataloger CATALOG add FOLDER...      scans the folders with all below them
//     cataloger CATALOG folders            the folders that hold pictures
//     cataloger CATALOG keywords           keywords and how many pictures carry them
//     cataloger CATALOG dates              days on which pictures were taken
//     cataloger CATALOG find WORDS...      pictures in whose names or texts the words stand
//     cataloger CATALOG watch FOLDER...    tells and catalogs what others do in and below the folder, until it is
//     interrupted cataloger CATALOG convert OLD        makes it from the catalog of an earlier version
//
// CATALOG is the folder of the tables; a new one is made when there is none. Everything that the catalog wants from
// its surroundings is left empty here, so this also proves that it needs none. The exit code is 1 when something
// couldn't be read or stored.
#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Convert/ConvertCatalog.h"
#include "Common/Catalog/Convert/ImageDatabase.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"

#include <QElapsedTimer>
#include <QGuiApplication>

#include <fmt/format.h>

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;

namespace {

std::string Text(const QString& text)
{
    return orv::ToDisplayName(text).toStdString();
}

QString Absolute(const QString& path)
{
    return path.startsWith(u'/') ? path : orv::PathCombine(orv::GetRealPath(u"."_s).value_or(QString()), path);
}

int TellFault(const CFolderEnumJob& job)
{
    const QString fault = job.GetFault();
    if (!fault.isEmpty())
        fmt::print(stderr, "{}\n", Text(fault));
    return !fault.isEmpty();
}

CBrowseParam ShowTrees(CDataManager& data, const QStringList& folders)
{
    CBrowseParam param;
    param.withSubfolders = true;
    for (const QString& path : folders) {
        const DirEntryRefCountPtr folder = data.GetEntryForPath(Absolute(path));
        if (folder->IsExcluded())
            fmt::print(stderr, "{} is kept out of the catalog\n", Text(folder->GetPath()));
        param.entries.Add(folder);
    }
    return param;
}

int Add(CDataManager& data, const QStringList& folders)
{
    CBrowseAndScanManager manager(data);
    QElapsedTimer time;
    time.start();
    const auto job = manager.BrowseAndScan({ShowTrees(data, folders)}, {}, {});
    while (job->GetState() < CFolderEnumJob::State::Finished)
        QThread::msleep(5);
    fmt::print("{} items in {:.2f} s\n", job->GetEntries().GetCount(), static_cast<double>(time.elapsed()) / 1000);
    return TellFault(*job);
}

int PrintFolders(CDataManager& data)
{
    CDBFolderRootList roots;
    if (!data.GetDatabase()->Do(Request::GetFolderRootList, roots))
        return 1;
    for (const CDBFolderRootRec& root : roots) {
        CDBFolderTree tree;
        if (!data.GetDatabase()->Do(Request::GetFolderTree, root.FOLD_RT_ID, 0, tree))
            return 1;
        for (const CDBFolderRec& folder : tree)
            if (const DirEntryRefCountPtr entry = data.GetEntryForFolderId(folder.FOLDER_ID);
                entry && (entry->IsOnUnmountedVolume() || entry->Exists()))
                fmt::print("{}\n", Text(entry->GetDisplayPath()));
    }
    return 0;
}

int Find(CDataManager& data, const CatalogQuery& query, bool countOnly)
{
    int count = 0;
    const CatalogResult result = RunCatalogQuery(data, query, {}, [&](const CDirRefTable& found) {
        for (const DirEntryRefCountPtr& entry : found) {
            count += !entry->IsOrphan();
            if (!countOnly)
                fmt::print("{}{}\n", Text(entry->GetDisplayPath()), entry->IsOrphan() ? "  (gone)" : "");
        }
        return true;
    });
    return result == CatalogResult::Done ? count : -1;
}

int PrintKeywords(CDataManager& data)
{
    for (const CDBKeywordTree& tree : data.GetKeywordHelper()->GetKeywordTrees())
        for (const CDBKeywordRec& keyword : tree)
            fmt::print("{:7} {}\n", Find(data, {.keywords = {keyword.KW_ID}}, true), Text(keyword.NAME));
    return 0;
}

int PrintDates(CDataManager& data)
{
    CDBDateFilter filter;
    filter.dateFieldID = data.GetMetadataHandler()->GetCatalogFieldID(MDSF_EXIF_DATETIMEORIGINAL);
    CDBDateCounts days;
    if (!data.GetDatabase()->Do(
            Request::GetDateCount, filter, FileTime::None, FileTime::None, DateUnit::Day, true, days))
        return 1;
    for (const CDBDateCountRec& day : days)
        fmt::print("{:7} {}\n", day.assetIDs.GetCount(), FormatFileDate(day.date));
    return 0;
}

int Convert(const QString& catalog, const QString& old)
{
    const bool isImageDatabase = IsImageDatabase(old);
    const OldFormat* const format = isImageDatabase ? nullptr : FindOldFormat(old);
    if (!format && !isImageDatabase) {
        fmt::print(stderr, "{} is no catalog of an earlier version\n", Text(old));
        return 1;
    }
    ConversionReport report;
    const auto progress = [](double) { return true; };
    const CatalogResult result = isImageDatabase ? ConvertImageDatabase(old, catalog, progress, report)
                                                 : ConvertCatalog(*format, old, catalog, progress, report);
    fmt::print("{}: {} entries left out, {} tables lost\n", isImageDatabase ? "ImageDatabase" : format->converter,
        report.leftOut, report.lostTables.size());
    if (!Succeeded(result))
        fmt::print(stderr, "it ended with {}\n", static_cast<int>(result));
    return !Succeeded(result);
}

// Does what a window does that shows the folder.
class CWatcher
    : public QObject
    , public orv::MessageTarget {
public:
    CWatcher(CDataManager& data, const QStringList& folders)
        : m_manager(data)
    {
        OnMsg<BrowseCompletedMsg>([this](BrowseCompletedMsg& message) { m_manager.Scan(message.job, {}); });
        OnMsg<ScanCompletedMsg>([](ScanCompletedMsg& message) {
            TellFault(*message.job);
            fmt::print("watching {} items\n", message.job->GetEntries().GetCount());
        });
        OnMsg<FolderChangedMsg>([](FolderChangedMsg& message) {
            const FolderChanges& changes = message.changes;
            Print("added", changes.added);
            Print("changed", changes.changed);
            Print("renamed", changes.renamed);
            Print("gone", changes.isGone ? CDirRefTable({changes.folder}) : changes.removed);
        });
        m_manager.Browse(ShowTrees(data, folders), {*this, m_port});
    }
    ~CWatcher() override { m_port.Close(); }

private:
    static void Print(const char* what, const CDirRefTable& entries)
    {
        for (const DirEntryRefCountPtr& entry : entries)
            fmt::print("{:8} {}\n", what, Text(entry->GetPath()));
    }

    orv::UiPort m_port{this};
    CBrowseAndScanManager m_manager;
};

int Watch(CDataManager& data, const QStringList& folders)
{
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const CWatcher watcher(data, folders);
    return QGuiApplication::exec();
}

} // namespace

int main(int argc, char** argv)
{
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    QStringList arguments;
    for (int i = 1; i < argc; ++i)
        arguments << orv::FromFileBytes(argv[i]);
    const QString command = arguments.value(1);
    const QStringList rest = arguments.mid(2);

    if (command == u"convert" && rest.size() == 1)
        return Convert(Absolute(arguments[0]), Absolute(rest[0]));

    CDataManager data({arguments.isEmpty() ? QString() : Absolute(arguments[0])});
    if (command.isEmpty() || !data.ConnectCatalog()) {
        fmt::print(stderr, "{}\n",
            command.isEmpty() ? "cataloger CATALOG add|folders|keywords|dates|find|watch|convert ..."
                              : Text(data.GetConnectError()));
        return 2;
    }
    if (command == u"add")
        return Add(data, rest);
    if (command == u"folders")
        return PrintFolders(data);
    if (command == u"keywords")
        return PrintKeywords(data);
    if (command == u"dates")
        return PrintDates(data);
    if (command == u"find")
        return Find(data, {.text = rest.join(u' ')}, false) < 0;
    if (command == u"watch")
        return Watch(data, rest);
    fmt::print(stderr, "there is no command \"{}\"\n", Text(command));
    return 2;
}
