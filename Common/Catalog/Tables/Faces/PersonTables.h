// The people in the pictures, and who is on which face.
//
// A person's name stands once, whatever its letter case. Detected faces get their person through their descriptor
// (CDBRecognizedPersonTable), faces drawn by hand directly (CDBManualFacePersonTable).
#pragma once

#include "Common/Catalog/Records/FaceRecords.h"
#include "Common/Catalog/Tables/CDBRecordTable.h"

#include <functional>

class CDBPersonTable : public CDBRecordTable<CDBPersonRec, &CDBPersonRec::PERSON_ID> {
public:
    explicit CDBPersonTable(CDBConnectionCore& core);

    CatalogResult AddRecord(CDBPersonRec& person);                // AlreadyExists when somebody has the name
    CatalogResult EditRecord(CDBPersonRec& person);               // likewise
    CatalogResult DeleteRecord(DB_PersonTable_PersonID personID); // InUse while a face shows the person
    CatalogResult GetPersonIDByName(const QString& name, DB_PersonTable_PersonID& personID);

private:
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
};

class CDBRecognizedPersonTable : public CDBTableBase {
public:
    explicit CDBRecognizedPersonTable(CDBConnectionCore& core);

    // InUse when the descriptor has another person. The same one again changes nothing.
    CatalogResult AddRecord(CDBRecognizedPersonRec& link);
    // InUse for a guess about a face of which people have said who it is, or isn't: they may have while it was searched.
    CatalogResult ReassignPerson(CDBRecognizedPersonRec link, DB_PersonTable_PersonID& oldPersonID);
    CatalogResult SetIsAutoState(int64_t descriptorID, FaceAssignment state);
    CatalogResult GetRecordByDescriptorID(int64_t descriptorID, CDBRecognizedPersonRec& link);
    CatalogResult DeleteByDescriptorID(int64_t descriptorID) { return DeleteRows("DESC_R_TAG", descriptorID); }
    CatalogResult DeleteByDescriptorIDs(const CDBIDVector& descriptorIDs); // those without a person are passed over
    CatalogResult DeleteByPersonID(DB_PersonTable_PersonID id) { return DeleteRows("PERSON_TAG", id.value); }

    // Faces that were assigned without the user are nobody's again. `removed` tells which; suggested ones on request.
    CatalogResult RemoveAutoAssignments(
        bool withSuggested, std::vector<CDBRecognizedPersonRec>& removed, const std::function<bool()>& cancelled = {});
    // Of one; `link` is what it has or had. NotFound when it has no person.
    CatalogResult RemoveAutoAssignment(
        int64_t descriptorID, bool withSuggested, bool& removed, CDBRecognizedPersonRec& link);
    // All faces of one person become another's.
    CatalogResult ReassignDescriptors(
        DB_PersonTable_PersonID from, DB_PersonTable_PersonID to, std::vector<CDBRecognizedPersonRec>& moved);

    using Visitor = std::function<void(const CDBRecognizedPersonRec&)>;
    CatalogResult VisitPerson(DB_PersonTable_PersonID personID, const Visitor& visit);
    CatalogResult VisitState(FaceAssignment state, const Visitor& visit);
    CatalogResult VisitLinks(const Visitor& visit);
    [[nodiscard]] bool HasPerson(DB_PersonTable_PersonID id) { return HasKey("PERSON_TAG", id.value); }
    CatalogResult CollectAssetsOfAssignedDescriptors(xbase::IdSet& assetIDs);

    CatalogResult MergeFromTable(CDBTableBase& source, uint32_t flags, CDBProgress* progress = nullptr) override;
    // After it: the assets with a face whose name it has changed, which their files don't know yet.
    CatalogResult GetMergeMarkedAssets(xbase::IdSet& assetIDs);

private:
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeUpdateRecord(CDBTableBase& source, int64_t id) override;
    CatalogResult MergeAddRecord(CDBTableBase& source, int64_t& id) override;
    void CompleteMerged(); // the row in the buffer
    [[nodiscard]] CDBRecognizedPersonRec ReadLink();
    void WriteLink(const CDBRecognizedPersonRec& link);

    CDBIDVector m_markedDescriptors;
    bool m_keepsMatches = false; // what the present merge is to do
};

class CDBManualFacePersonTable : public CDBTableBase {
public:
    explicit CDBManualFacePersonTable(CDBConnectionCore& core);

    CatalogResult AddRecord(CDBManualFacePersonRec& link); // InUse when the face has another person
    CatalogResult ReassignPerson(const CDBManualFacePersonRec& link, DB_PersonTable_PersonID& oldPersonID);
    CatalogResult FindPersonByFaceID(DB_FaceTable_FaceID faceID, DB_PersonTable_PersonID& personID); // 0: nobody
    CatalogResult DeleteByFaceID(DB_FaceTable_FaceID id) { return DeleteRows("FAC_ID_TAG", id.value); }
    CatalogResult DeleteByFaceIDs(const std::vector<FaceID>& faceIDs); // those without a person are passed over
    CatalogResult DeleteByPersonID(DB_PersonTable_PersonID id) { return DeleteRows("PERSON_TAG", id.value); }
    CatalogResult ReassignFaces(
        DB_PersonTable_PersonID from, DB_PersonTable_PersonID to, std::vector<DB_FaceTable_FaceID>& moved);

    CatalogResult GetFacesOfPerson(DB_PersonTable_PersonID personID, std::vector<DB_FaceTable_FaceID>& faceIDs);
    [[nodiscard]] bool HasPerson(DB_PersonTable_PersonID id) { return HasKey("PERSON_TAG", id.value); }
    [[nodiscard]] bool HasFace(DB_FaceTable_FaceID id) { return HasKey("FAC_ID_TAG", id.value); }
    CatalogResult CollectAssetsOfManualFaces(xbase::IdSet& assetIDs);

private:
    [[nodiscard]] std::vector<Reference> GetReferences() const override;
    CatalogResult FindMergeMatch(CDBTableBase& source, int64_t& id) override;
    CatalogResult MergeUpdateRecord(CDBTableBase& source, int64_t id) override { return OverwriteMerged(source, id); }
};
