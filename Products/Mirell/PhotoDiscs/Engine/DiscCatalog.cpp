#include "Products/Mirell/PhotoDiscs/Engine/DiscCatalog.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"

#include <set>

using Request = CDatabaseRequestManager;
using enum CatalogResult;

namespace {

CatalogResult MovePictures(const CDatabaseAccess& copy, const std::vector<DiscPlace>& places, int64_t discID,
    const std::function<bool(size_t done)>& progress)
{
    std::set<int64_t> moved; // a picture may lie on the disc twice
    for (size_t i = 0; i < places.size(); ++i) {
        if (!progress(i))
            return Cancelled;
        const auto& [assetID, path] = places[i];
        const qsizetype name = path.lastIndexOf(u'/') + 1;
        const QString folder = name > 0 ? orv::ToStoredPath(path.left(name)) : QString();
        bool added = false;
        int64_t folderID = 0;
        CDBAssetRec record;
        if (const CatalogResult result
            = copy.Ask(Request::GetFolderIDForPath, discID, folder, MissingFolders::AreAdded, added, folderID);
            result != Done)
            return result;
        if (!moved.insert(assetID).second) {
            bool lacksFace = false;
            if (const CatalogResult result
                = copy.Ask(Request::CopyAsset, assetID, folderID, path.mid(name), true, record, lacksFace);
                result != Done && result != NotFound)
                return result;
            continue;
        }
        const CatalogResult found = copy.Ask(
            Request::GetAssetInfo, assetID, AssetField::FOLDER_ID | AssetField::FILE_TP_ID, CDBIDVector(), record);
        if (found == NotFound)
            continue; // nothing was known of it
        if (found != Done)
            return found;
        record.FOLDER_ID = folderID;
        record.NAME = path.mid(name);
        record.ChangedFields = 0;
        if (const CatalogResult result = copy.Ask(Request::MoveAsset, record); result != Done)
            return result;
    }
    return Done;
}

// The folders of this computer are nobody's business.
CatalogResult RemoveOtherRoots(const CDatabaseAccess& copy, int64_t discID)
{
    CDBFolderRootList roots;
    if (const CatalogResult result = copy.Ask(Request::GetFolderRootList, roots); result != Done)
        return result;
    for (const CDBFolderRootRec& root : roots) {
        CDBFolderRec top;
        bool added = false;
        if (root.FOLD_RT_ID == discID)
            continue;
        if (copy.Do(Request::GetFolderInfoForPath, root.FOLD_RT_ID, QString(), MissingFolders::StayAway, added, top)
            && top.FOLDER_ID != 0)
            if (const CatalogResult result = copy.Ask(Request::DeleteFolder, top.FOLDER_ID, true); result != Done)
                return result;
        if (const CatalogResult result = copy.Ask(Request::DeleteFolderRoot, root.FOLD_RT_ID); result != Done)
            return result;
    }
    return Done;
}

} // namespace

CatalogResult MakeDiscCatalog(CDataManager& data, const std::vector<DiscPlace>& places, const QString& discName,
    const QString& folder, const std::function<bool(int percent)>& progress)
{
    CatalogExport what{.target = folder, .isWhole = false};
    for (const DiscPlace& place : places)
        what.assetIDs.Add(place.assetID);
    const auto report = [&](int from, int to) {
        return Request::Report([&progress, from, to](const QString&, int percent) {
            return progress(from + percent * (to - from) / 100);
        });
    };
    if (const CatalogResult exported = data.GetDatabase()->Insist(Request::ExportCatalog, what, report(0, 40));
        exported != Done)
        return exported;

    CDatabaseAccess copy(folder);
    CDBFolderRootRec disc{.NAME = discName, .ROOT_TYPE = PhotoDiscRootType, .SYS_PATH = discName, .VOL_NAME = discName};
    int64_t topFolder = 0;
    CatalogResult result = copy.Ask(Request::AddFolderRoot, disc, topFolder);
    if (result == Done)
        result = MovePictures(copy, places, disc.FOLD_RT_ID,
            [&](size_t done) { return progress(40 + static_cast<int>(done * 40 / places.size())); });
    if (result == Done)
        result = RemoveOtherRoots(copy, disc.FOLD_RT_ID);
    if (result == Done)
        result = copy.Ask(Request::OptimizeDB, OptimizeFlag::Reindex | OptimizeFlag::Pack, report(80, 100));
    static_cast<void>(copy.Ask(Request::CloseCatalog));
    return result;
}
