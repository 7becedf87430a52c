// CDBThumbnailInterface: thumbnails of assets, and what the calendar knows of its days.
//
// A catalog has a thumbnail table for each definition: 1 for 240 x 240, 2 for 120 x 120, 3 for 48 x 48 pixels.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/ThumbnailRecords.h"

class CDBThumbnailInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;

    CatalogResult GetThumbDefnList(CollectionClass<CDBThumbDefnRec>& definitions);

    CatalogResult GetThumbnailInfo(int64_t definitionID, int64_t assetID, CDBThumbnailRec& thumbnail);
    CatalogResult GetThumbnailInfoOfFile(
        int64_t definitionID, int64_t folderID, const QString& name, CDBThumbnailRec& thumbnail);
    // ASSET_ID is given in each; THUMBNAIL stays empty where there is none.
    CatalogResult GetThumbnailBatch(int64_t definitionID, std::vector<CDBThumbnailRec>& thumbnails);
    CatalogResult DoesThumbnailExist(int64_t definitionID, int64_t assetID, bool& exists);
    CatalogResult AddThumbnail(CDBThumbnailRec& thumbnail);     // AlreadyExists when the asset has one
    CatalogResult AppendThumbnail(CDBThumbnailRec& thumbnail);  // without that look
    CatalogResult EditThumbnail(CDBThumbnailRec& thumbnail);    // by THUMB_ID
    CatalogResult SetThumbnailInfo(CDBThumbnailRec& thumbnail); // adds it or replaces the asset's
    CatalogResult SetThumbnailBatch(int64_t definitionID, std::vector<CDBThumbnailRec>& thumbnails); // in any order
    CatalogResult DeleteThumbnail(int64_t definitionID, int64_t thumbnailID);

    // Over all definitions
    CatalogResult GetThumbnailCount(bool withDeleted, uint32_t& count);
    CatalogResult GetThumbnailSizes(std::vector<CDBThumbnailSize>& sizes);
    CatalogResult GetTotalThumbnailSize(const CDBIDVector& assetIDs, double& bytes);
    CatalogResult DeleteThumbnailsInFolder(int64_t folderID, bool withSubfolders);
    CatalogResult DoAnyThumbnailsExistInFolder(int64_t folderID, bool withSubfolders, bool& exist);
    CatalogResult GetFoldersContainingThumbnails(CDBIDSet& folderIDs);

    // Days
    CatalogResult AddDateInfo(CDBDateInfoRec& day);
    CatalogResult EditDateInfo(CDBDateInfoRec& day);
    CatalogResult DeleteDateInfo(int64_t dateInfoID);
    CatalogResult DeleteDateInfoByDate(FileTime day);
    CatalogResult UpdateDateInfoByDate(CDBDateInfoRec& day, bool addMissing);
    CatalogResult UpdateDateInfoRecs(std::vector<CDBDateInfoRec>& days, bool addMissing);
    CatalogResult GetDateInfoByID(int64_t dateInfoID, const CDBDateInfoOptions& options, CDBDateInfoRec& day);
    CatalogResult GetDateInfoByDate(FileTime date, const CDBDateInfoOptions& options, CDBDateInfoRec& day);
    CatalogResult GetDateInfoList(const CDBDateInfoOptions& options, CollectionClass<CDBDateInfoRec>& days);
    CatalogResult GetDateInfoListByDate(const CDBDateInfoOptions& options, CDBDateInfoRecMapByDate& days);
    CatalogResult FillCalendarThumbnail(const CDBDateInfoOptions& options, CDBDateInfoRec& day);

private:
    template<class Use>
    CatalogResult Write(int64_t definitionID, Use&& use);
    CatalogResult GetFolderIDs(int64_t folderID, bool withSubfolders, CDBIDVector& folderIDs);
    CatalogResult HasFolderThumbnails(int64_t folderID, bool& has);
    CatalogResult TakeThumbnail(int64_t assetID, bool withImage, CDBDateInfoRec& day);
};
