// cataloger: a catalog without the program around it.
//
//     cataloger CATALOG add FOLDER...      scans the folders with all below them
//     cataloger CATALOG folders            the folders that hold pictures
//     cataloger CATALOG keywords           keywords and how many pictures carry them
//     cataloger CATALOG dates              days on which pictures were taken
//     cataloger CATALOG find WORDS...      pictures in whose names or texts the words stand
//     cataloger CATALOG watch FOLDER       tells and catalogs what others do in the folder, until it is interrupted
//
// CATALOG is the folder of the tables; a new one is made when there is none. Everything that the catalog wants from
// its surroundings is left empty here, so this also proves that it needs none.
#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Platform/FileName.h"

#include <QDir>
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

int Add(CDataManager& data, const QStringList& folders)
{
    CBrowseAndScanManager manager(data);
    CBrowseParam param;
    param.withSubfolders = true;
    for (const QString& folder : folders)
        param.entries.Add(data.GetEntryForPath(QDir(folder).absolutePath()));
    QElapsedTimer time;
    time.start();
    const auto job = manager.BrowseAndScan(param, {}, {});
    while (job->GetState() < CFolderEnumJob::State::Finished)
        QThread::msleep(5);
    fmt::print("{} items in {:.2f} s\n", job->GetEntries().GetCount(), static_cast<double>(time.elapsed()) / 1000);
    if (const QString fault = job->GetFault(); !fault.isEmpty())
        fmt::print(stderr, "{}\n", Text(fault));
    return 0;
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
            if (const DirEntryRefCountPtr entry = data.GetEntryForFolderId(folder.FOLDER_ID))
                fmt::print("{}\n", Text(entry->GetPath()));
    }
    return 0;
}

int Find(CDataManager& data, const CatalogQuery& query, bool countOnly)
{
    int count = 0;
    const CatalogResult result = RunCatalogQuery(data, query, {}, [&](const CDirRefTable& found) {
        count += found.GetCount();
        for (const DirEntryRefCountPtr& entry : found)
            if (!countOnly)
                fmt::print("{}\n", Text(entry->GetPath()));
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

int Watch(CDataManager& data, const QString& path)
{
    const DirEntryRefCountPtr folder = data.GetEntryForPath(QDir(path).absolutePath());
    CBrowseAndScanManager manager(data);
    const CFolderWatch watch(data, [&](const FolderChanges& changes) {
        const auto print = [](const char* what, const CDirRefTable& entries) {
            for (const DirEntryRefCountPtr& entry : entries)
                fmt::print("{:8} {}\n", what, Text(entry->GetPath()));
        };
        print("added", changes.added);
        print("changed", changes.changed);
        print("renamed", changes.renamed);
        print("deleted", changes.removed);
        std::fflush(stdout);
        for (const DirEntryRefCountPtr& entry : changes.removed)
            data.RemoveEntry(entry, true);
        CBrowseParam param;
        param.entries.Add(folder);
        manager.BrowseAndScan(param, {}, {});
    });
    const_cast<CFolderWatch&>(watch).Watch(CDirRefTable({folder}));
    return QGuiApplication::exec();
}

} // namespace

int main(int argc, char** argv)
{
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = QGuiApplication::arguments().mid(1);
    const QString command = arguments.value(1);
    const QStringList rest = arguments.mid(2);

    CDataManager data({arguments.isEmpty() ? QString() : QDir(arguments[0]).absolutePath()});
    if (command.isEmpty() || !data.ConnectCatalog()) {
        fmt::print(stderr, "{}\n",
            command.isEmpty() ? "cataloger CATALOG add|folders|keywords|dates|find|watch ..."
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
        return Watch(data, rest.value(0));
    fmt::print(stderr, "there is no command \"{}\"\n", Text(command));
    return 2;
}
