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
    // Also descriptors that no face has any more, with their persons; the thumbnails stay.
    CatalogResult DeleteFacesOfAssetWithDescriptors(int64_t assetID);

    CatalogResult GetFacesOfAsset(int64_t assetID, std::vector<CDBFaceRec>& faces); // in the order of their making
    CatalogResult GetFacesOfDescriptor(int64_t descriptorID, std::vector<CDBFaceRec>& faces);
    CatalogResult VisitFaces(const std::function<void(const CDBFaceRec&)>& visit);
    CatalogResult GetAssetIDOfFace(DB_FaceTable_FaceID faceID, int64_t& assetID);
    CatalogResult FindPersonOfFace(DB_FaceTable_FaceID faceID, DB_PersonTable_PersonID& personID); // 0: nobody for sure
    CatalogResult GetAssetsWithoutFaceThumbnails(CDBIDVector& assetIDs);
    CatalogResult VisitAssets(const std::function<bool(int64_t assetID)>& visit); // that have faces; false ends it
    [[nodiscard]] bool HasFaces(int64_t assetID) { return HasKey("ASS_ID_TAG", assetID); }
    [[nodiscard]] bool IsDescriptorUsed(int64_t descriptorID) { return HasKey("DESC_TAG", descriptorID); }
    CatalogResult IsManualFace(DB_FaceTable_FaceID faceID, bool& manual);
    // Each asset once; faces that are gone count for nothing.
    CatalogResult GetAssetIDsForDescriptorIDs(const CDBIDVector& descriptorIDs, xbase::IdSet& assetIDs);
    CatalogResult GetValidAssetIDsForFaceIDs(const CDBIDVector& faceIDs, xbase::IdSet& assetIDs);
    CatalogResult CollectDescriptorsAndManualFaces(
        const CDBIDVector& assetIDs, CDBIDSet& manualFaceIDs, CDBIDSet& descriptorIDs);

    // Whether a merge will bring a name to a picture.
    [[nodiscard]] bool LacksNamesOf(CDBFaceTable& source, int64_t sourceAssetID, int64_t assetID);
    CatalogResult MergeFromTable(CDBTableBase& source, uint32_t flags, CDBProgress* progress = nullptr) override;
    // After it: the assets with a face that had no name there and has one here, which their files don't know yet.
    [[nodiscard]] xbase::IdSet& GetMergeMarkedAssets() { return m_markedAssets; }

private:
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeAddRecord(CDBTableBase& source, int64_t& id) override;
    CatalogResult GetFaces(const char* tag, int64_t key, std::vector<CDBFaceRec>& faces);

    xbase::IdSet m_markedAssets;
};

class CDBFaceDescriptorTable : public CDBRecordTable<CDBFaceDescriptorRec, &CDBFaceDescriptorRec::DESC_ID> {
public:
    explicit CDBFaceDescriptorTable(CDBConnectionCore& core);

    // Whether two descriptors with the same hash are the same: only the face engine knows. Without it none are.
    using Comparison = std::function<bool(const QByteArray& ours, const QByteArray& theirs)>;
    static void SetComparison(Comparison comparison); // for the process, from any thread

private:
    CatalogResult AcceptMergeRecord(CDBTableBase& source, uint32_t flags) override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
};
