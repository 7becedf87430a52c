// A catalog, or a part of it, for other machines and people, and what comes from them.
#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Interfaces/CDBFolderInterface.h"
#include "Common/Catalog/Interfaces/CDBMaintenanceInterface.h"
#include "Common/Catalog/Interfaces/Private/CAssetElements.h"
#include "Common/Catalog/Interfaces/Private/FolderPlaces.h"
#include "Common/Catalog/Records/CatalogChange.h"
#include "Common/Catalog/Records/CDBProgress.h"
#include "Common/Catalog/Records/ExchangeDocument.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <bit>

using enum CatalogResult;
using namespace Qt::StringLiterals;

namespace {

CatalogResult ReadText(const QString& path, CXMLORVDatabase& document)
{
    constexpr qint64 largest = 2LL << 30; // some million pictures
    const auto bytes = orv::ReadWholeFile(path, largest);
    auto read = bytes ? ParseExchangeText(*bytes) : tl::unexpected(bytes.error());
    const QString version
        = QStringLiteral("%1.%2.%3").arg(CDBConfigTable::Major).arg(CDBConfigTable::Minor).arg(CDBConfigTable::Patch);
    if (!read || read->Version != version) {
        WriteDBErrorLog(orv::ToDisplayName(path) + u": "_s
            + (read ? u"another version, "_s + read->Version : QString::fromStdString(read.error().message)));
        return BadExchangeFile;
    }
    document = std::move(*read);
    return Success;
}

// The folders of a catalog's person, whose places differ from machine to machine:
//
//     [ExportInfo]
//     MyDocuments=<Local\0A1B2C3D>\home\anna\Documents
QString GetExportInfoPath(const QString& folder)
{
    return orv::PathCombine(folder, ExportInfoName);
}

CatalogResult WriteExportInfo(const CatalogExport& what)
{
    QString text = u"[ExportInfo]\r\n"_s;
    for (const auto& [name, path] : what.userFolders)
        if (const QString place = ToExchangePath(path); !place.isEmpty() && !place.contains(u'\n'))
            text += name + u'=' + place + u"\r\n"_s;
    return orv::ReplaceFile(GetExportInfoPath(what.target), text.toUtf8()) ? Success : SystemError;
}

UserFolderPaths ReadExportInfo(const QString& folder)
{
    UserFolderPaths folders;
    const QByteArray bytes = orv::ReadWholeFile(GetExportInfoPath(folder), 1 << 20).value_or(QByteArray());
    for (const QString& line : QString::fromUtf8(bytes).split(u'\n', Qt::SkipEmptyParts))
        if (const qsizetype end = line.indexOf(u'='); end > 0)
            folders[line.left(end)] = line.mid(end + 1).trimmed();
    return folders;
}

CatalogResult Finish(CDBProgress& progress, CatalogResult result)
{
    progress.SetResultCode(Succeeded(result) ? Done : result);
    return result;
}

} // namespace

// --- Export

CatalogResult CDBMaintenanceInterface::ExportCatalog(const CatalogExport& what, CQueryResultQueue* queue)
{
    CDBProgress progress(queue);
    if (what.target.isEmpty())
        return Finish(progress, BadArgument);
    if (const CatalogResult access = CheckExclusive(); !Succeeded(access))
        return Finish(progress, access);
    if (what.parts != 0)
        return Finish(progress, ExportText(what, progress));
    progress.Start(0, static_cast<int32_t>(Tables().GetAllTables().size()), 1, {});
    const CatalogResult copied = what.isWhole ? Tables().ExportTables(what.target, &progress)
                                              : Tables().ExportSelection(what.target, what.assetIDs, &progress);
    return Finish(progress, Succeeded(copied) ? WriteExportInfo(what) : copied);
}

CatalogResult CDBMaintenanceInterface::ExportText(const CatalogExport& what, CDBProgress& progress)
{
    constexpr uint32_t all = ExchangePart::Categories | ExchangePart::Keywords | ExchangePart::Assets;
    progress.Start(0, 1 + std::popcount(what.parts & all), 1, {});
    CXMLORVDatabase document;
    CATALOG_TRY(Tables().Get<CDBConfigTable>().GetVersionString(document.Version));
    const auto begin = [&](uint32_t part, int text) {
        return (what.parts & part) == 0 ? NotFound : progress.SetTextAndStep(orv::Str(text)) ? Success : Cancelled;
    };
    const auto add = [](CatalogResult wanted, const auto& part) {
        return wanted == NotFound ? Success : Succeeded(wanted) ? part() : wanted;
    };
    CATALOG_TRY(add(begin(ExchangePart::Keywords, orv::TextId(40132, "Exporting keywords…")),
        [&] { return Tables().Get<CDBKeywordTable>().ExportToXML(document.Keywords); }));
    CATALOG_TRY(add(begin(ExchangePart::Categories, orv::TextId(40133, "Exporting categories…")),
        [&] { return Tables().Get<CDBCategoryTable>().ExportToXML(document.Categories); }));
    CATALOG_TRY(add(begin(ExchangePart::Assets, orv::TextId(40251, "Exporting catalog data of files…")),
        [&] { return CAssetElements(m_core).Export(what, document, progress); }));
    const auto written = orv::ReplaceFile(what.target, ToExchangeText(document));
    if (!written)
        WriteDBErrorLog(QString::fromStdString(written.error().message));
    return written ? Success : SystemError;
}

// --- Import

CatalogResult CDBMaintenanceInterface::GetImportLocalFolderRootList(
    const QString& source, std::vector<CDBFolderRootRec>& roots)
{
    if (!orv::IsFolder(source)) {
        CXMLORVDatabase document;
        CATALOG_TRY(ReadText(source, document));
        for (const CXMLFolderRoot& element : document.FolderRoots)
            if (element.RootType.compare(u"Local", Qt::CaseInsensitive) == 0)
                roots.push_back(CAssetElements::ToRoot(element));
        return Success;
    }
    if (CDBTableManager::IsPhotoDiscCatalog(source))
        return IsPhotoDisc;
    CDBConnection other;
    CATALOG_TRY(other.Connect(source, CatalogAccess::ReadOnly));
    return other.Get<CDBFolderInterface>()->GetLocalFolderRootRecs(roots);
}

CatalogResult CDBMaintenanceInterface::ImportCatalog(const CatalogImport& what, CQueryResultQueue* queue)
{
    CDBProgress progress(queue);
    if (const CatalogResult access = CheckWritable(); !Succeeded(access))
        return Finish(progress, access);
    const CatalogResult result = orv::IsFolder(what.source) ? ImportTables(what, progress) : ImportText(what, progress);
    if (Succeeded(result))
        Tables().NotifyChange(CatalogChange::Everything);
    return Finish(progress, result);
}

CatalogResult CDBMaintenanceInterface::ImportText(const CatalogImport& what, CDBProgress& progress)
{
    CXMLORVDatabase document;
    CATALOG_TRY(ReadText(what.source, document));
    progress.Start(0,
        static_cast<int32_t>(document.Keywords.size() + document.Categories.size() + document.FolderRoots.size()
            + document.Assets.size()),
        1, orv::Str(40134, "Importing keywords…"));
    CATALOG_TRY(Tables().Get<CDBKeywordTable>().ImportFromXML(document.Keywords, what.flags, &progress));
    progress.SetText(orv::Str(40135, "Importing categories…"));
    CATALOG_TRY(Tables().Get<CDBCategoryTable>().ImportFromXML(document.Categories, what.flags, &progress));
    return CAssetElements(m_core).Import(what, document, progress);
}

CatalogResult CDBMaintenanceInterface::ImportTables(const CatalogImport& what, CDBProgress& progress)
{
    CDBConnection other;
    CATALOG_TRY(other.Connect(what.source, CatalogAccess::ReadOnly));
    CDBTableManager& theirs = other.Core().Tables();
    auto& theirFolders = theirs.Get<CDBFolderTable>();

    std::map<QString, int64_t> rootPlaces;
    std::map<int64_t, int64_t> folderPlaces;
    CDBFolderRootList roots;
    CATALOG_TRY(other.Get<CDBFolderInterface>()->GetFolderRootList(roots));
    int64_t discTop = 0;
    if (what.photoDiscID != 0)
        CATALOG_TRY(Tables().Get<CDBFolderTable>().GetRootFolderID(what.photoDiscID, discTop));
    for (const CDBFolderRootRec& root : roots) {
        if (int64_t top = 0; discTop != 0 && theirFolders.GetRootFolderID(root.FOLD_RT_ID, top) == Success) {
            rootPlaces[root.GetDBRootPath()] = what.photoDiscID;
            folderPlaces[top] = discTop;
            continue;
        }
        const auto place = what.disks.find(root.GetDBRootPath());
        int64_t top = 0;
        if (place == what.disks.end() || theirFolders.GetRootFolderID(root.FOLD_RT_ID, top) != Success)
            continue;
        FolderPlace here;
        CATALOG_TRY(ObtainFolder(m_core, place->second, here));
        rootPlaces[root.GetDBRootPath()] = here.rootID;
        folderPlaces[top] = here.folderID;
    }
    for (const auto& [name, there] : ReadExportInfo(what.source)) {
        const auto here = what.userFolders.find(name);
        int64_t theirID = 0;
        bool added = false;
        if (here == what.userFolders.end()
            || theirFolders.GetFolderIDFromPath(there, MissingFolders::StayAway, added, theirID) != Success)
            continue;
        FolderPlace place;
        CATALOG_TRY(ObtainFolder(m_core, here->second, place));
        folderPlaces.try_emplace(theirID, place.folderID);
    }

    auto& ourRoots = Tables().Get<CDBFolderRootTable>();
    auto& ourFolders = Tables().Get<CDBFolderTable>();
    ourRoots.SetMergePlaces(std::move(rootPlaces));
    ourFolders.SetMergePlaces(std::move(folderPlaces));
    progress.Start(0, static_cast<int32_t>(Tables().GetAllTables().size()), 1, {});
    const CatalogResult result = Tables().ImportTables(theirs, what.flags, &progress);
    ourRoots.SetMergePlaces({});
    ourFolders.SetMergePlaces({});
    return result;
}
