// CDBAssetInterface: adds, reads, changes, copies and deletes single assets.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Catalog/Records/CollectionClass.h"
#include "Common/Catalog/Records/FieldRecords.h"

#include <map>

class CDBAssetLinkTable;

class CDBAssetInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    // What GetScanInfo looks at beside the file's time.
    struct ScanOptions {
        bool examineThumbnails = false;
        bool examineFirstDefinition = false;
        bool requireExifScan = false;
        bool requireEmbeddedData = false;
        int32_t thumbnailWidth = 0;
        int32_t thumbnailHeight = 0;
        int32_t colourTransform = 0;
        bool autoRotate = false;
    };

    CatalogResult AddAsset(CDBAssetRec& record);       // NAME, FOLDER_ID and FILE_TP_ID are needed; gets its id
    CatalogResult AddAssetDirect(CDBAssetRec& record); // with the id that it has
    // Everything that hangs on the asset is copied, too: categories, keywords, thumbnails, on request faces.
    CatalogResult CopyAsset(int64_t sourceID, int64_t folderID, const QString& name, bool withFaces, CDBAssetRec& copy,
        bool& faceThumbnailMissing);
    // Of two records of a file this one gets what was said about the other and it lacks. Records of different files
    // stay as they are.
    CatalogResult CompleteAsset(int64_t assetID, int64_t otherID);
    // The same, and deletes the other one. What was said last about the file holds, also when it was said until just
    // now. NotFound: this one is gone, perhaps replaced by the other, which stays. One of a different file that holds
    // work stays, too, under a name on which it waits for that.
    CatalogResult ReplaceAsset(int64_t assetID, int64_t otherID);
    CatalogResult DeleteAsset(int64_t assetID);
    CatalogResult DeleteAssetsByFolderID(int64_t folderID);
    CatalogResult EditAsset(CDBAssetRec& record); // RecordChanged when somebody wrote it meanwhile
    CatalogResult SetAssetFolder(int64_t assetID, int64_t folderID);
    CatalogResult FireUpdateAssetsNotification();

    // Gives the record that was read its new FOLDER_ID, NAME and FILE_TP_ID in one step; it is no orphan any more.
    // AlreadyExists when another asset has the place, RecordChanged when somebody wrote this one meanwhile.
    CatalogResult MoveAsset(CDBAssetRec& record);
    // For each file (NAME, SIZE, FTMODIFIED, FTCREATED) the assets that may be the same file under another path, with
    // these fields and FolderPath.
    CatalogResult FindAssetsLike(const std::vector<CDBAssetRec>& files, std::vector<std::vector<CDBAssetRec>>& alike);

    // One asset. `fields` are AssetField bits; `fieldIDs` name metadata fields to read with it.
    CatalogResult GetAssetInfo(
        int64_t assetID, AssetField::Mask fields, const CDBIDVector& fieldIDs, CDBAssetRec& record);
    CatalogResult GetAssetListInfo(const CDBIDVector& assetIDs, AssetField::Mask fields, const CDBIDVector& fieldIDs,
        CollectionClass<CDBAssetRec>& records);
    // Each record by its id, else by folder and name. A missing one gets AssetLookup::Missing and is no failure.
    CatalogResult LookUpAssets(std::vector<CDBAssetRec>& records, AssetField::Mask fields, const CDBIDVector& fieldIDs);
    // With all metadata fields; waits a little for assets that another program is just writing.
    CatalogResult GetAssetInfoAllFields(const CDBIDVector& assetIDs, CollectionClass<CDBAssetRec>& records);

    // The first eleven field ids fill the browse members of the records by their place; 0 leaves one out.
    CatalogResult GetAssetBasicInfo(
        const CDBIDVector& assetIDs, const CDBIDVector& browseFieldIDs, std::vector<CDBAssetBasicRec>& records);
    CatalogResult GetAssetFolderID(int64_t assetID, int64_t& folderID);
    CatalogResult GetAssetIDsForEmbedPending(CDBIDVector& catalogData, CDBIDVector& faces, CDBIDVector& both);
    CatalogResult GetOfflineEditList(
        bool pending, AssetField::Mask fields, const CDBIDVector& fieldIDs, CollectionClass<CDBAssetRec>& records);
    CatalogResult GetRatingStatusList(const CDBIDVector& assetIDs, std::map<int32_t, int32_t>& status);

    // Compares files with their records: FOLDER_ID, NAME and FTMODIFIED are given, LookupStatus tells (AssetScan).
    // Where a file was gone until now, ISORPHAN is among the ChangedFields.
    CatalogResult GetScanInfo(std::vector<CDBAssetRec>& records, AssetField::Mask fields, const CDBIDVector& fieldIDs,
        const ScanOptions& options);

    // Writes the changed fields of each record; LookupStatus tells about missing ones (AssetLookup).
    CatalogResult UpdateAssets(
        std::vector<CDBAssetRec>& records, bool addMissing, bool replaceMetadata, int32_t& missingCount);
    CatalogResult UpdateFileAndImageTypes(const CDBUpdateFileAndImageTypeRec& changes);

    // Gives the record an empty value for each of the fields that it lacks.
    CatalogResult InitFields(CDBFieldValueRecMap& values, const CDBIDVector& fieldIDs);
    CatalogResult InitAllFields(CDBFieldValueRecMap& values, CDBIDVector& fieldIDs);

    [[nodiscard]] bool HasAsset(int64_t folderID, const QString& name);
    CatalogResult DeleteAssetNoFolderCheck(int64_t assetID);

private:
    CatalogResult UpdateEach(std::vector<CDBAssetRec>& records, bool addMissing, bool replaceMetadata,
        int32_t& missingCount, std::vector<CDBAssetRec*>& added);
    CatalogResult CopyFaces(int64_t sourceID, int64_t copyID, bool& thumbnailMissing);
    CatalogResult CopyLinks(CDBAssetLinkTable& links, int64_t sourceID, int64_t copyID);
    CatalogResult CopyAllLinks(int64_t sourceID, int64_t copyID); // to categories, collections and keywords
    CatalogResult IsUpright(int64_t assetID, bool& upright);
    CatalogResult CheckThumbnails(CDBAssetRec& record, const ScanOptions& options);
};
