// CDBFaceRecognitionQueryInterface: which faces a person has, and who is in a folder. Only reads.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Catalog/Records/FaceRecords.h"

#include <set>

class CQueryResultQueue;

class CDBFaceRecognitionQueryInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;
    using Cancelled = std::function<bool()>;

    // `links`: SearchFlag::ConfirmedLinks (names that count), SuggestedLinks, OtherLinks (denied); none of them: all.
    // Faces drawn by hand are among the confirmed ones.
    struct PersonFaces {
        PersonID personID{};
        int64_t folderID = 0; // 0: everywhere
        uint32_t links = 0;
        bool withWaiting = false; // also those of pictures that others took away, which no search shows
    };
    CatalogResult GetPersonFaceAssetList(const PersonFaces& which, std::vector<CDBFaceAssetRec>& faces);
    CatalogResult GetPersonFaceCount(const PersonFaces& which, int64_t& count);
    // Each person once. Without a folder all persons, also those without a face.
    CatalogResult GetPersonIDList(
        int64_t folderID, uint32_t links, std::set<PersonID>& personIDs, const Cancelled& cancelled);
    CatalogResult GetAllFolderPersonFaceAssetList(
        uint32_t links, CDBFolderPersonFaces& faces, const Cancelled& cancelled);

    // The same in pieces of a hundred while the search goes on: std::vector<CDBFaceAssetRec>, std::vector<PersonID>.
    // The last one comes in one piece.
    CatalogResult QueuePersonFaceAssetList(const PersonFaces& which, CQueryResultQueue& results);
    CatalogResult QueuePersonIDList(const PersonFaces& which, CQueryResultQueue& results);
    CatalogResult QueueAllFolderPersonFaceAssetList(const PersonFaces& which, CQueryResultQueue& results);

private:
    using Visitor = std::function<bool(const CDBFaceAssetRec&)>; // false ends it
    CatalogResult VisitPersonFaces(const PersonFaces& which, const Visitor& visit);
    CatalogResult VisitPersonsInFolder(
        int64_t folderID, uint32_t links, const std::function<bool(PersonID)>& visit); // one may come again
    CatalogResult GetFilesInFolder(int64_t folderID, CDBIDVector& assetIDs);
};
