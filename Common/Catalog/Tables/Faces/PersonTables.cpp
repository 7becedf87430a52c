#include "Common/Catalog/Tables/Faces/PersonTables.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"

using enum CatalogResult;
using Person = CDBPersonRec;

// --- Persons

CDBPersonTable::CDBPersonTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "Person",
            .idField = "PERSON_ID",
            .fields = {{"NAME", 'C', 240}},
            .tags = {{"NAME_TAG", "LEFT(UPPER(NAME), 240)", NotDeleted}}},
        {Column<Person, &Person::NAME>("NAME")})
{
}

CatalogResult CDBPersonTable::GetPersonIDByName(const QString& name, DB_PersonTable_PersonID& personID)
{
    personID = {};
    CATALOG_TRY(SeekIn("NAME_TAG", NameKey(name)));
    personID.value = CurrentID();
    return Success;
}

CatalogResult CDBPersonTable::AddRecord(CDBPersonRec& person)
{
    person.NAME = person.NAME.trimmed();
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    if (HasKey("NAME_TAG", NameKey(person.NAME)))
        return AlreadyExists;
    return AppendRecord(person);
}

CatalogResult CDBPersonTable::EditRecord(CDBPersonRec& person)
{
    DB_PersonTable_PersonID present;
    if (Succeeded(GetPersonIDByName(person.NAME, present)) && present != person.PERSON_ID)
        return AlreadyExists;
    return CDBRecordTable::EditRecord(person);
}

CatalogResult CDBPersonTable::DeleteRecord(DB_PersonTable_PersonID personID)
{
    if (Tables().Get<CDBRecognizedPersonTable>().HasPerson(personID)
        || Tables().Get<CDBManualFacePersonTable>().HasPerson(personID))
        return InUse;
    return DeleteRecordByID(personID.value);
}

// --- Persons of detected faces

CDBRecognizedPersonTable::CDBRecognizedPersonTable(CDBConnectionCore& core)
    : CDBTableBase(core,
        {.name = "RecognizedPerson",
            .idField = "ID",
            .fields = {{"PERSON_ID", 'B'}, {"DESC_ID_R", 'B'}, {"ISAUTO", 'I'}, {"DISTANCE", 'B'}},
            .tags = {{"PERSON_TAG", "PERSON_ID", NotDeleted}, {"DESC_R_TAG", "DESC_ID_R", NotDeleted},
                {"DDEL_TAG", "DESC_ID_R", "DELETED()"}, {"ISAUTO_TAG", "ISAUTO", NotDeleted}}})
{
}

CDBRecognizedPersonRec CDBRecognizedPersonTable::ReadLink()
{
    return {.DESC_ID_R = Get<int64_t>("DESC_ID_R"),
        .PERSON_ID = Get<DB_PersonTable_PersonID>("PERSON_ID"),
        .ISAUTO = Get<FaceAssignment>("ISAUTO"),
        .DISTANCE = Get<double>("DISTANCE"),
        .TS = Stamp()};
}

void CDBRecognizedPersonTable::WriteLink(const CDBRecognizedPersonRec& link)
{
    Set("PERSON_ID", link.PERSON_ID);
    Set("DESC_ID_R", link.DESC_ID_R);
    Set("ISAUTO", link.ISAUTO);
    Set("DISTANCE", link.DISTANCE);
}

CatalogResult CDBRecognizedPersonTable::AddRecord(CDBRecognizedPersonRec& link)
{
    if (link.PERSON_ID.value == 0 || link.DESC_ID_R <= 0)
        return BadArgument;
    CATALOG_TRY(Tables().Get<CDBPersonTable>().CheckIDExists(link.PERSON_ID.value));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    CDBRecognizedPersonRec present;
    if (const CatalogResult found = GetRecordByDescriptorID(link.DESC_ID_R, present); found != NotFound) {
        CATALOG_TRY(found);
        return present.PERSON_ID == link.PERSON_ID ? Success : InUse;
    }
    if (link.ISAUTO == FaceAssignment::ByUser || link.ISAUTO == FaceAssignment::NotAutomatic)
        link.DISTANCE = 0; // nothing was compared
    CATALOG_TRY(AppendRow([&] { WriteLink(link); }));
    link.TS = Stamp();
    return Success;
}

CatalogResult CDBRecognizedPersonTable::ReassignPerson(
    CDBRecognizedPersonRec link, DB_PersonTable_PersonID& oldPersonID)
{
    oldPersonID = {};
    CATALOG_TRY(Tables().Get<CDBPersonTable>().CheckIDExists(link.PERSON_ID.value));
    CATALOG_TRY(SeekIn("DESC_R_TAG", link.DESC_ID_R));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockRow());
    const auto now = Get<FaceAssignment>("ISAUTO");
    const bool isGuess = link.ISAUTO == FaceAssignment::Automatic || link.ISAUTO == FaceAssignment::Suggested;
    if (isGuess && (now == FaceAssignment::ByUser || now == FaceAssignment::Denied))
        return InUse;
    oldPersonID = Get<DB_PersonTable_PersonID>("PERSON_ID");
    WriteLink(link);
    return WriteRow();
}

CatalogResult CDBRecognizedPersonTable::SetIsAutoState(int64_t descriptorID, FaceAssignment state)
{
    CATALOG_TRY(SeekIn("DESC_R_TAG", descriptorID));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockRow());
    Set("ISAUTO", state);
    return WriteRow();
}

CatalogResult CDBRecognizedPersonTable::GetRecordByDescriptorID(int64_t descriptorID, CDBRecognizedPersonRec& link)
{
    CATALOG_TRY(SeekIn("DESC_R_TAG", descriptorID));
    link = ReadLink();
    return Success;
}

CatalogResult CDBRecognizedPersonTable::DeleteByDescriptorIDs(const CDBIDVector& descriptorIDs)
{
    for (const int64_t descriptorID : descriptorIDs)
        CATALOG_TRY(IgnoreNotFound(DeleteByDescriptorID(descriptorID)));
    return Success;
}

CatalogResult CDBRecognizedPersonTable::RemoveAutoAssignments(
    bool withSuggested, std::vector<CDBRecognizedPersonRec>& removed, const std::function<bool()>& cancelled)
{
    std::vector<CDBRecognizedPersonRec> wanted;
    CATALOG_TRY(VisitState(FaceAssignment::Automatic, [&](const auto& link) { wanted.push_back(link); }));
    if (withSuggested)
        CATALOG_TRY(VisitState(FaceAssignment::Suggested, [&](const auto& link) { wanted.push_back(link); }));
    for (const CDBRecognizedPersonRec& link : wanted) {
        if (cancelled && cancelled())
            break;
        CATALOG_TRY(DeleteByDescriptorID(link.DESC_ID_R));
        removed.push_back(link);
    }
    return Success;
}

CatalogResult CDBRecognizedPersonTable::RemoveAutoAssignment(
    int64_t descriptorID, bool withSuggested, bool& removed, CDBRecognizedPersonRec& link)
{
    removed = false;
    link = {};
    CATALOG_TRY(GetRecordByDescriptorID(descriptorID, link));
    if (link.ISAUTO != FaceAssignment::Automatic && !(withSuggested && link.ISAUTO == FaceAssignment::Suggested))
        return Success;
    CATALOG_TRY(DeleteByDescriptorID(descriptorID));
    removed = true;
    return Success;
}

CatalogResult CDBRecognizedPersonTable::ReassignDescriptors(
    DB_PersonTable_PersonID from, DB_PersonTable_PersonID to, std::vector<CDBRecognizedPersonRec>& moved)
{
    return ChangeRows("PERSON_TAG", from.value, [&] {
        moved.push_back(ReadLink());
        Set("PERSON_ID", to);
    });
}

CatalogResult CDBRecognizedPersonTable::VisitPerson(DB_PersonTable_PersonID personID, const Visitor& visit)
{
    return VisitRows("PERSON_TAG", personID.value, [&] { visit(ReadLink()); });
}

CatalogResult CDBRecognizedPersonTable::VisitState(FaceAssignment state, const Visitor& visit)
{
    return VisitRows("ISAUTO_TAG", static_cast<int64_t>(state), [&] { visit(ReadLink()); });
}

CatalogResult CDBRecognizedPersonTable::VisitLinks(const Visitor& visit)
{
    return VisitAll("ID_ND_TAG", [&] { visit(ReadLink()); });
}

CatalogResult CDBRecognizedPersonTable::CollectAssetsOfAssignedDescriptors(xbase::IdSet& assetIDs)
{
    CDBIDVector descriptorIDs;
    CATALOG_TRY(VisitLinks([&](const CDBRecognizedPersonRec& link) { descriptorIDs.Add(link.DESC_ID_R); }));
    return Tables().Get<CDBFaceTable>().GetAssetIDsForDescriptorIDs(descriptorIDs, assetIDs);
}

// --- Persons of faces drawn by hand

CDBManualFacePersonTable::CDBManualFacePersonTable(CDBConnectionCore& core)
    : CDBTableBase(core,
        {.name = "ManualFacePerson",
            .idField = "ID",
            .fields = {{"FACE_ID", 'B'}, {"PERSON_ID", 'B'}},
            .tags = {{"FAC_ID_TAG", "FACE_ID", NotDeleted}, {"PERSON_TAG", "PERSON_ID", NotDeleted},
                {"FPDEL_TAG", TwoIDs("FACE_ID", "PERSON_ID"), "DELETED()"}}})
{
}

CatalogResult CDBManualFacePersonTable::AddRecord(CDBManualFacePersonRec& link)
{
    if (link.PERSON_ID.value == 0 || link.FACE_ID.value == 0)
        return BadArgument;
    CATALOG_TRY(Tables().Get<CDBPersonTable>().CheckIDExists(link.PERSON_ID.value));
    if (Tables().Get<CDBFaceTable>().CheckIDExists(link.FACE_ID.value) == NoSuchRecord)
        return NotFound;
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    DB_PersonTable_PersonID present;
    CATALOG_TRY(FindPersonByFaceID(link.FACE_ID, present));
    if (present.value != 0)
        return present == link.PERSON_ID ? Success : InUse;
    CATALOG_TRY(AppendRow([&] {
        Set("PERSON_ID", link.PERSON_ID);
        Set("FACE_ID", link.FACE_ID);
    }));
    link.TS = Stamp();
    return Success;
}

CatalogResult CDBManualFacePersonTable::ReassignPerson(
    const CDBManualFacePersonRec& link, DB_PersonTable_PersonID& oldPersonID)
{
    oldPersonID = {};
    CATALOG_TRY(Tables().Get<CDBPersonTable>().CheckIDExists(link.PERSON_ID.value));
    CATALOG_TRY(SeekIn("FAC_ID_TAG", link.FACE_ID.value));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockRow());
    oldPersonID = Get<DB_PersonTable_PersonID>("PERSON_ID");
    Set("PERSON_ID", link.PERSON_ID);
    return WriteRow();
}

CatalogResult CDBManualFacePersonTable::FindPersonByFaceID(
    DB_FaceTable_FaceID faceID, DB_PersonTable_PersonID& personID)
{
    personID = {};
    const CatalogResult found = SeekIn("FAC_ID_TAG", faceID.value);
    if (found == NotFound)
        return Success;
    CATALOG_TRY(found);
    personID = Get<DB_PersonTable_PersonID>("PERSON_ID");
    return Success;
}

CatalogResult CDBManualFacePersonTable::DeleteByFaceIDs(const std::vector<FaceID>& faceIDs)
{
    for (const FaceID faceID : faceIDs)
        CATALOG_TRY(IgnoreNotFound(DeleteByFaceID(faceID)));
    return Success;
}

CatalogResult CDBManualFacePersonTable::ReassignFaces(
    DB_PersonTable_PersonID from, DB_PersonTable_PersonID to, std::vector<DB_FaceTable_FaceID>& moved)
{
    return ChangeRows("PERSON_TAG", from.value, [&] {
        moved.push_back(Get<DB_FaceTable_FaceID>("FACE_ID"));
        Set("PERSON_ID", to);
    });
}

CatalogResult CDBManualFacePersonTable::GetFacesOfPerson(
    DB_PersonTable_PersonID personID, std::vector<DB_FaceTable_FaceID>& faceIDs)
{
    return VisitRows("PERSON_TAG", personID.value, [&] { faceIDs.push_back(Get<DB_FaceTable_FaceID>("FACE_ID")); });
}

CatalogResult CDBManualFacePersonTable::CollectAssetsOfManualFaces(xbase::IdSet& assetIDs)
{
    CDBIDVector faceIDs;
    CATALOG_TRY(VisitAll("ID_ND_TAG", [&] { faceIDs.Add(Get<int64_t>("FACE_ID")); }));
    return Tables().Get<CDBFaceTable>().GetValidAssetIDsForFaceIDs(faceIDs, assetIDs);
}
