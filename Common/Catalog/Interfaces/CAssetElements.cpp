#include "Common/Catalog/Interfaces/Private/CAssetElements.h"

#include "Common/Catalog/Interfaces/CDBFolderInterface.h"
#include "Common/Catalog/Interfaces/Private/CDBFolderPath.h"
#include "Common/Catalog/Interfaces/Private/FolderPlaces.h"
#include "Common/Catalog/Records/CDBProgress.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"
#include "Common/Catalog/Tables/Trees/CollectionTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using enum CatalogResult;
using namespace Qt::StringLiterals;

namespace {

using namespace AssetField;
constexpr Mask s_written = CRC | SORT_ORDER | ORVDATE | CAPTION | AUTHOR | NOTES | LABEL | RATING;
constexpr Mask s_exported = s_written | FILE_TP_ID | IMAGE_TYPE;
constexpr int64_t UnknownFileType = 2;

// A text knows only two of the person's folders, and calls them so.
const QStringList s_userFolders{u"MyDocuments"_s, u"Desktop"_s};

template<class Owners>
CatalogResult ReadPaths(CDBAssetLinkTable& links, Owners& owners, int64_t assetID, QStringList& paths)
{
    CDBAssetLinkTable::Records found;
    CATALOG_TRY(IgnoreNotFound(links.GetAssetLinks(assetID, found)));
    for (const CDBAssetLinkRec& link : found)
        if (QString path; Succeeded(owners.GetPath(link.OwnerID, path)))
            paths << path;
    return Success;
}

// `obtain` answers the id of the node that a path names.
template<class Obtain>
CatalogResult AddLinks(CDBAssetLinkTable& links, int64_t assetID, const QStringList& paths, const Obtain& obtain)
{
    for (const QString& path : paths) {
        int64_t ownerID = 0;
        CATALOG_TRY(obtain(path, ownerID));
        CATALOG_TRY(links.AddLinks(ownerID, {assetID}));
    }
    return Success;
}

// A text may come from anybody: its folders can't lead out of the disk.
bool LeadsAstray(const QString& path)
{
    const QStringList names = path.split(u'\\');
    return path.contains(u'/') || names.contains(u".."_s) || names.contains(u"."_s);
}

} // namespace

CAssetElements::CAssetElements(CDBConnectionCore& core)
    : m_core(core)
    , m_tables(core.Tables())
{
}

// --- Export

CatalogResult CAssetElements::ReadElement(int64_t assetID, CXMLAsset& element)
{
    CATALOG_TRY(ReadPaths(
        m_tables.Get<CDBJoinKeywordAssetTable>(), m_tables.Get<CDBKeywordTable>(), assetID, element.Keywords));
    CATALOG_TRY(ReadPaths(
        m_tables.Get<CDBJoinCategoryAssetTable>(), m_tables.Get<CDBCategoryTable>(), assetID, element.Categories));
    return ReadPaths(
        m_tables.Get<CDBCollectionAssetTable>(), m_tables.Get<CDBCollectionTable>(), assetID, element.Collections);
}

CatalogResult CAssetElements::Export(const CatalogExport& what, CXMLORVDatabase& document, CDBProgress& progress)
{
    auto& assets = m_tables.Get<CDBAssetTable>();
    xbase::IdSet chosen;
    chosen.all = what.isWhole;
    if (!what.isWhole) {
        CDBIDVector expanded;
        CATALOG_TRY(assets.ExpandAssetSelection(what.assetIDs, expanded));
        for (const int64_t id : expanded)
            chosen.add(id);
    }
    CDBFolderRootList roots;
    CATALOG_TRY(CDBFolderInterface(m_core).GetFolderRootList(roots));
    std::vector<std::pair<QString, QString>> userFolders;
    for (const QString& name : s_userFolders)
        if (const auto folder = what.userFolders.find(name); folder != what.userFolders.end())
            userFolders.emplace_back(ToExchangePath(folder->second), u'%' + name + u'%');

    CDBFolderPath paths(m_tables);
    CDBIDVector usedRoots;
    std::map<int64_t, QString> fileTypes, imageTypes;
    CATALOG_TRY(assets.VisitLive([&] {
        if (progress.IsCancelled())
            return Cancelled;
        const int64_t assetID = assets.CurrentAssetID();
        if (!chosen.has(assetID) || assets.IsOnline())
            return Success;
        CDBAssetRec asset;
        assets.ReadAssetFields(asset, s_exported);
        asset.FOLDER_ID = assets.CurrentFolderID();
        CXMLAsset element{.Name = assets.CurrentName()};
        CATALOG_TRY(paths.Complete(asset, AssetField::FolderPath));
        const CDBFolderRootRec* const root = roots.Find(asset.FolderRootID);
        if (!root)
            return Success; // nobody could find it
        element.Folder = u"<%1>\\%2"_s.arg(root->GetDBRootPath(), asset.FolderPath);
        for (const auto& [path, name] : userFolders)
            if (!path.isEmpty() && element.Folder.startsWith(path + u'\\')) {
                element.Folder.replace(0, path.size(), name);
                break;
            }
        if (!usedRoots.Contains(asset.FolderRootID))
            usedRoots.Add(asset.FolderRootID);

        if (const auto [known, isNew] = fileTypes.try_emplace(asset.FILE_TP_ID); isNew) {
            CDBFileTypeRec type;
            CATALOG_TRY(IgnoreNotFound(m_tables.Get<CDBFileTypeTable>().GetRecord(asset.FILE_TP_ID, type)));
            known->second = type.NAME;
        }
        if (const auto [known, isNew] = imageTypes.try_emplace(asset.IMAGE_TYPE); isNew && asset.IMAGE_TYPE != 0) {
            CDBLookupListItemRec item;
            CATALOG_TRY(IgnoreNotFound(m_tables.Get<CDBLookupListItemTable>().GetRecord(asset.IMAGE_TYPE, item)));
            known->second = item.KEY;
        }
        element.FileType = fileTypes[asset.FILE_TP_ID];
        element.ImageType = imageTypes[asset.IMAGE_TYPE];
        element.SortOrder = asset.SORT_ORDER;
        element.CRC = asset.CRC;
        if (!IsFileTimeEmpty(asset.ORVDATE))
            element.DBDate = QString::fromStdString(FormatFileTime(asset.ORVDATE));
        element.Caption = asset.CAPTION;
        element.Label = asset.LABEL;
        element.Author = asset.AUTHOR;
        element.Notes = asset.NOTES;
        element.Rating = asset.RATING;
        CATALOG_TRY(ReadElement(assetID, element));
        document.Assets.push_back(std::move(element));
        return Success;
    }));
    for (const int64_t id : usedRoots) {
        const CDBFolderRootRec& root = *roots.Find(id);
        document.FolderRoots.push_back({root.NAME, root.DISC_ID, root.ROOT_TYPE, root.SYS_PATH, root.GetDBRootPath(),
            root.VOL_NAME, root.FS_TYPE, root.PNP_ID});
    }
    return Success;
}

// --- Import

CDBFolderRootRec CAssetElements::ToRoot(const CXMLFolderRoot& element)
{
    return {.NAME = element.Name,
        .DISC_ID = element.DiscID,
        .ROOT_TYPE = element.RootType,
        .SYS_PATH = element.SysPath,
        .VOL_NAME = element.VolumeLabel,
        .FS_TYPE = element.FileSystemType,
        .PNP_ID = element.PNPID};
}

CatalogResult CAssetElements::ImportRoots(const CatalogImport& what, const CXMLORVDatabase& document)
{
    auto& roots = m_tables.Get<CDBFolderRootTable>();
    for (const CXMLFolderRoot& element : document.FolderRoots) {
        Place& place = m_places[u"<%1>"_s.arg(element.DBRootPath).toLower()];
        if (const auto disk = what.disks.find(element.DBRootPath); disk != what.disks.end()) {
            FolderPlace folder;
            CATALOG_TRY(ObtainFolder(m_core, disk->second, folder));
            place = {folder.rootID, folder.path.isEmpty() ? QString() : folder.path + u'\\'};
            continue;
        }
        CDBFolderRootRec root = ToRoot(element), present;
        const auto isSame = [&](const CDBFolderRootRec& ours) {
            return ours.GetDBRootPath().compare(element.DBRootPath, Qt::CaseInsensitive) == 0;
        };
        const CatalogResult found = roots.FindRoot(isSame, present);
        CATALOG_TRY(IgnoreNotFound(found));
        if (found == NotFound) {
            // Discs are told apart by their names.
            const QString name = root.NAME;
            const auto isNamesake
                = [&](const CDBFolderRootRec& ours) { return ours.NAME.compare(root.NAME, Qt::CaseInsensitive) == 0; };
            const bool isDisc = element.RootType == u"PhotoDisc" || element.RootType == u"WPDStorageDrive";
            for (int number = 1; isDisc && Succeeded(roots.FindRoot(isNamesake, present)); ++number)
                root.NAME = u"%1 (%2)"_s.arg(name, QString::number(number));
            int64_t topFolderID = 0;
            CATALOG_TRY(roots.AddFolderRoot(root, topFolderID));
            present = root;
        }
        place.rootID = present.FOLD_RT_ID;
    }
    for (const QString& name : s_userFolders) {
        auto here = what.userFolders.find(name);
        if (here == what.userFolders.end()) // whose desktop has no such folder keeps its files in the home folder
            here = what.userFolders.find(u"Home"_s);
        const QString beginning = u'%' + name + u'%';
        const bool isUsed = std::ranges::any_of(
            document.Assets, [&](const CXMLAsset& asset) { return asset.Folder.startsWith(beginning); });
        if (!isUsed || here == what.userFolders.end())
            continue;
        FolderPlace folder;
        CATALOG_TRY(ObtainFolder(m_core, here->second, folder));
        m_places[beginning.toLower()] = {folder.rootID, folder.path.isEmpty() ? QString() : folder.path + u'\\'};
    }
    return Success;
}

auto CAssetElements::FindPlace(const QString& folder) const -> std::optional<Place>
{
    const qsizetype end = folder.startsWith(u'<') ? folder.indexOf(u">\\") + 1 : folder.indexOf(u'\\');
    const auto known = m_places.find(folder.left(end).toLower());
    if (end <= 0 || known == m_places.end())
        return {};
    return Place{known->second.rootID, known->second.path + folder.mid(end + 1)};
}

int64_t CAssetElements::FindFileType(const CXMLAsset& element) const
{
    auto& types = m_tables.Get<CDBFileTypeTable>();
    CDBFileTypeRec type;
    if (Succeeded(types.FindByName(element.FileType, type)))
        return type.FILE_TP_ID;
    CDBFileTypeTable::Records suitable;
    const QString extension = orv::GetExtension(element.Name);
    if (!extension.isEmpty() && Succeeded(types.GetRecordList(extension, suitable)) && suitable.GetCount() > 0)
        return suitable.GetAt(0).FILE_TP_ID;
    return UnknownFileType;
}

CatalogResult CAssetElements::ImportElement(const CXMLAsset& element, const Place& place)
{
    auto& assets = m_tables.Get<CDBAssetTable>();
    auto& folders = m_tables.Get<CDBFolderTable>();
    bool added = false;
    CDBFolderRec folder;
    CDBAssetRec asset{.FILE_TP_ID = FindFileType(element), .NAME = element.Name};
    if (asset.FILE_TP_ID == FolderItemType) // makes its item, too
        CATALOG_TRY(folders.GetFolderIDForPath(
            place.rootID, place.path + element.Name, MissingFolders::AreAdded, added, asset.FOLDER_ID));
    CATALOG_TRY(folders.GetFolderIDForPath(place.rootID, place.path, MissingFolders::AreAdded, added, asset.FOLDER_ID));
    CATALOG_TRY(folders.GetRecord(asset.FOLDER_ID, folder));
    if (folder.IS_EXCLUDE == TriState::Yes)
        return Success;

    asset.SORT_ORDER = element.SortOrder;
    asset.CRC = element.CRC;
    asset.RATING = element.Rating;
    asset.ORVDATE = ParseFileTime(element.DBDate.toStdString());
    asset.CAPTION = element.Caption;
    asset.LABEL = element.Label;
    asset.AUTHOR = element.Author;
    asset.NOTES = element.Notes;
    asset.ORVDBUPOFF = ToTriState(asset.FILE_TP_ID != FolderItemType); // the file doesn't know it yet
    asset.ORVDBLMT = GetCurrentFileTime();
    asset.ChangedFields = CRC | ORVDBUPOFF | ORVDBLMT | (element.SortOrder <= 0 ? 0 : SORT_ORDER)
        | (element.Rating <= 0 ? 0 : RATING) | (element.DBDate.isEmpty() ? 0 : ORVDATE)
        | (element.Caption.isEmpty() ? 0 : CAPTION) | (element.Label.isEmpty() ? 0 : LABEL)
        | (element.Author.isEmpty() ? 0 : AUTHOR) | (element.Notes.isEmpty() ? 0 : NOTES);
    const CatalogResult found = assets.FindAssetByFolderAndName(asset.FOLDER_ID, asset.NAME, asset.ASSET_ID);
    if (Succeeded(found)) {
        CATALOG_TRY(assets.UpdateRecord(asset, false));
    } else if (found == NotFound) {
        CDBFolderRootRec root;
        CATALOG_TRY(m_tables.Get<CDBFolderRootTable>().GetRecord(place.rootID, root));
        if (root.ROOT_TYPE == u"PhotoDisc") // nobody will look at its files
            asset.ISREADONLY = asset.HASEXIFSCN = asset.HASORVDBSC = TriState::Yes;
        (void)m_tables.Get<CDBLookupListItemTable>().FindItemByKey(
            assets.GetImageTypeList(), element.ImageType, asset.IMAGE_TYPE);
        if (asset.IMAGE_TYPE == 0)
            asset.IMAGE_TYPE = assets.GetImageTypeOf(asset.FILE_TP_ID);
        asset.ChangedFields = AssetField::ForAdding;
        CATALOG_TRY(assets.AddRecord(asset));
    } else {
        return found;
    }

    CATALOG_TRY(AddLinks(m_tables.Get<CDBJoinKeywordAssetTable>(), asset.ASSET_ID, element.Keywords,
        [&](const QString& path, int64_t& id) {
            return m_tables.Get<CDBKeywordTable>().FindOrCreateByPath(path, true, added, id);
        }));
    CATALOG_TRY(AddLinks(m_tables.Get<CDBJoinCategoryAssetTable>(), asset.ASSET_ID, element.Categories,
        [&](const QString& path, int64_t& id) {
            return m_tables.Get<CDBCategoryTable>().FindOrCreateByPath(path, true, 0, added, id);
        }));
    return AddLinks(m_tables.Get<CDBCollectionAssetTable>(), asset.ASSET_ID, element.Collections,
        [&](const QString& path, int64_t& id) {
            return m_tables.Get<CDBCollectionTable>().FindOrCreateByPath(path, true, 0, added, id);
        });
}

CatalogResult CAssetElements::Import(const CatalogImport& what, const CXMLORVDatabase& document, CDBProgress& progress)
{
    progress.SetText(orv::Str(40262, "Importing folders…"));
    CATALOG_TRY(ImportRoots(what, document));
    progress.SetText(orv::Str(40252, "Importing catalog data of files…"));
    for (const CXMLAsset& element : document.Assets) {
        if (!progress.Step())
            return Cancelled;
        const auto place = FindPlace(element.Folder);
        if (!place || element.Name.isEmpty() || LeadsAstray(place->path + element.Name)) {
            WriteDBErrorLog(u"no place for the asset %1 in %2"_s.arg(element.Name, element.Folder));
            return BadExchangeFile;
        }
        CATALOG_TRY(ImportElement(element, *place));
    }
    return Success;
}
