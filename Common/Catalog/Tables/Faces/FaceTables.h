// Faces in pictures, and the descriptors by which they are recognized.
//
// A detected face has a descriptor, and several faces may share one. A face that was drawn by hand has none. Who the
// person is stands in the tables of PersonTables.h.
#pragma once

#include "Common/Catalog/Records/FaceRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

#include <functional>

class CDBFaceTable : public CDBRecordTable<CDBFaceRec, &CDBFaceRec::FACE_ID> {
public:
    explicit CDBFaceTable(CDBConnectionCore& core);

    CatalogResult AddRecord(CDBFaceRec& face); // NoSuchRecord without its asset
    CatalogResult UpdateDisplayBoundingBox(DB_FaceTable_FaceID faceID, const CDBFaceBox& box); // the angle stays

    struct Deleted {
        int64_t descriptorID = 0;
        bool descriptorIsUnused = false; // no other face has it
        bool wasManual = false;
    };
    CatalogResult DeleteFace(DB_FaceTable_FaceID faceID, Deleted& deleted);
    // With their thumbnails and, when drawn by hand, their persons. Descriptors stay, and with them the names that
    // people gave: they count again when the picture comes back. NotFound when there is none.
    CatalogResult DeleteFacesOfAsset(int64_t assetID);

    CatalogResult GetFacesOfAsset(int64_t assetID, std::vector<CDBFaceRec>& faces); // in the order of their making
    CatalogResult GetFacesOfDescriptor(int64_t descriptorID, std::vector<CDBFaceRec>& faces);
    CatalogResult VisitFaces(const std::function<void(const CDBFaceRec&)>& visit);
    CatalogResult GetAssetIDOfFace(DB_FaceTable_FaceID faceID, int64_t& assetID);
    CatalogResult FindPersonOfFace(DB_FaceTable_FaceID faceID, DB_PersonTable_PersonID& personID); // 0: nobody
    CatalogResult GetAssetsWithoutFaceThumbnails(CDBIDVector& assetIDs);
    [[nodiscard]] bool IsDescriptorUsed(int64_t descriptorID) { return HasKey("DESC_TAG", descriptorID); }

private:
    CatalogResult GetFaces(const char* tag, int64_t key, std::vector<CDBFaceRec>& faces);
};

class CDBFaceDescriptorTable : public CDBRecordTable<CDBFaceDescriptorRec, &CDBFaceDescriptorRec::DESC_ID> {
public:
    explicit CDBFaceDescriptorTable(CDBConnectionCore& core);
};
