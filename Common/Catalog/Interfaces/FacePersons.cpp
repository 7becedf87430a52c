// The persons of CDBFaceRecognitionInterface, and who is on which face.
#include "Common/Catalog/Interfaces/CDBFaceRecognitionInterface.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"

using enum CatalogResult;

// --- Persons

CatalogResult CDBFaceRecognitionInterface::AddPerson(CDBPersonRec& person)
{
    if (person.NAME.trimmed().isEmpty())
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBPersonTable>().AddRecord(person);
}

CatalogResult CDBFaceRecognitionInterface::EditPerson(CDBPersonRec& person)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBPersonTable>().EditRecord(person);
}

CatalogResult CDBFaceRecognitionInterface::DeletePerson(PersonID personID)
{
    if (personID.value == 0)
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBRecognizedPersonTable>().DeleteByPersonID(personID)));
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBManualFacePersonTable>().DeleteByPersonID(personID)));
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBPersonThumbTable>().DeleteImages(personID.value)));
    return Tables().Get<CDBPersonTable>().DeleteRecord(personID);
}

CatalogResult CDBFaceRecognitionInterface::GetPersonIDByName(const QString& name, PersonID& personID)
{
    return name.isEmpty() ? BadArgument : Tables().Get<CDBPersonTable>().GetPersonIDByName(name, personID);
}

CatalogResult CDBFaceRecognitionInterface::GetPersonList(std::vector<CDBPersonRec>& persons)
{
    return Tables().Get<CDBPersonTable>().VisitRecords(
        [&](CDBPersonRec& person) { persons.push_back(std::move(person)); });
}

CatalogResult CDBFaceRecognitionInterface::GetPersonThumbnailInfo(PersonID personID, CDBPersonThumbnailRec& thumbnail)
{
    return Tables().Get<CDBPersonThumbTable>().GetImage(personID.value, thumbnail);
}

CatalogResult CDBFaceRecognitionInterface::DoesPersonThumbnailExist(PersonID personID, bool& exists)
{
    exists = Tables().Get<CDBPersonThumbTable>().HasImage(personID.value);
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::SetPersonThumbnailInfo(CDBPersonThumbnailRec& thumbnail)
{
    CATALOG_TRY(CheckWritable());
    if (const CatalogResult person = Tables().Get<CDBPersonTable>().CheckIDExists(thumbnail.PERSON_ID);
        person != Success)
        return person == NoSuchRecord ? NoSuchOwner : person;
    auto& pictures = Tables().Get<CDBPersonThumbTable>();
    if (thumbnail.THUMBNAIL.isEmpty())
        return IgnoreNotFound(pictures.DeleteImages(thumbnail.PERSON_ID));
    return pictures.HasImage(thumbnail.PERSON_ID) ? pictures.UpdateRecord(thumbnail) : pictures.AddRecord(thumbnail);
}

// --- Naming faces

CatalogResult CDBFaceRecognitionInterface::AssignPersonToFace(
    int64_t descriptorID, PersonID personID, double distance, FaceAssignment state)
{
    CATALOG_TRY(CheckWritable());
    CDBRecognizedPersonRec link{
        .DESC_ID_R = descriptorID, .PERSON_ID = personID, .ISAUTO = state, .DISTANCE = distance};
    return Tables().Get<CDBRecognizedPersonTable>().AddRecord(link);
}

CatalogResult CDBFaceRecognitionInterface::AssignPersonToManualFace(FaceID faceID, PersonID personID)
{
    CATALOG_TRY(CheckWritable());
    CDBManualFacePersonRec link{.FACE_ID = faceID, .PERSON_ID = personID};
    return Tables().Get<CDBManualFacePersonTable>().AddRecord(link);
}

CatalogResult CDBFaceRecognitionInterface::AssignPersonToFaces(
    const std::vector<CDBRecognizedPersonRec>& faces, PersonID personID, std::vector<CDBDescriptorIDRPS>& assigned)
{
    if (personID.value == 0)
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    for (CDBRecognizedPersonRec link : faces) {
        link.PERSON_ID = personID;
        const CatalogResult added = Tables().Get<CDBRecognizedPersonTable>().AddRecord(link);
        if (added == InUse)
            continue;
        CATALOG_TRY(added);
        assigned.push_back({link.DESC_ID_R, link.ISAUTO});
    }
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::RenameAFace(
    int64_t descriptorID, PersonID personID, double distance, FaceAssignment state)
{
    CATALOG_TRY(CheckWritable());
    PersonID old;
    return Tables().Get<CDBRecognizedPersonTable>().ReassignPerson(
        {.DESC_ID_R = descriptorID, .PERSON_ID = personID, .ISAUTO = state, .DISTANCE = distance}, old);
}

CatalogResult CDBFaceRecognitionInterface::RenameAManualFace(FaceID faceID, PersonID personID)
{
    CATALOG_TRY(CheckWritable());
    PersonID old;
    return Tables().Get<CDBManualFacePersonTable>().ReassignPerson({.FACE_ID = faceID, .PERSON_ID = personID}, old);
}

CatalogResult CDBFaceRecognitionInterface::SetIsAutoState(int64_t descriptorID, FaceAssignment state)
{
    CATALOG_TRY(CheckWritable());
    return IgnoreNotFound(Tables().Get<CDBRecognizedPersonTable>().SetIsAutoState(descriptorID, state));
}

CatalogResult CDBFaceRecognitionInterface::ReassignDescriptorsFromPersonToPerson(
    PersonID from, PersonID to, std::vector<CDBDescriptorIDRPS>& moved)
{
    CATALOG_TRY(CheckWritable());
    std::vector<CDBRecognizedPersonRec> links;
    const CatalogResult result = Tables().Get<CDBRecognizedPersonTable>().ReassignDescriptors(from, to, links);
    for (const CDBRecognizedPersonRec& link : links)
        moved.push_back({link.DESC_ID_R, link.ISAUTO});
    return result;
}

CatalogResult CDBFaceRecognitionInterface::ReassignManualFacesFromPersonToPerson(
    PersonID from, PersonID to, std::vector<FaceID>& moved)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBManualFacePersonTable>().ReassignFaces(from, to, moved);
}

// --- Taking names away

CatalogResult CDBFaceRecognitionInterface::UnassignPersonFromFace(int64_t descriptorID)
{
    if (descriptorID == 0)
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBRecognizedPersonTable>().DeleteByDescriptorID(descriptorID);
}

CatalogResult CDBFaceRecognitionInterface::UnassignPersonFromFaces(const CDBIDVector& descriptorIDs)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBRecognizedPersonTable>().DeleteByDescriptorIDs(descriptorIDs);
}

CatalogResult CDBFaceRecognitionInterface::UnassignPersonFromFaceIfAutoAssigned(
    int64_t descriptorID, bool suggestedToo, bool& removed, bool& found, CDBRecognizedPersonRec& was)
{
    removed = found = false;
    if (descriptorID == 0)
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    const CatalogResult result
        = Tables().Get<CDBRecognizedPersonTable>().RemoveAutoAssignment(descriptorID, suggestedToo, removed, was);
    found = Succeeded(result);
    return IgnoreNotFound(result);
}

CatalogResult CDBFaceRecognitionInterface::UnassignAllAutoAssignedNames(
    std::vector<CDBRecognizedPersonRec>& removed, bool suggestedToo, const Cancelled& cancelled)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBRecognizedPersonTable>().RemoveAutoAssignments(suggestedToo, removed, cancelled);
}

CatalogResult CDBFaceRecognitionInterface::UnassignPersonFromManualFace(FaceID faceID)
{
    if (faceID.value == 0)
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBManualFacePersonTable>().DeleteByFaceID(faceID);
}

CatalogResult CDBFaceRecognitionInterface::UnassignPersonFromManualFaces(const std::vector<FaceID>& faceIDs)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBManualFacePersonTable>().DeleteByFaceIDs(faceIDs);
}

// --- Who it is

CatalogResult CDBFaceRecognitionInterface::FindPersonByDescriptorID(int64_t descriptorID, PersonID& personID)
{
    if (descriptorID == 0)
        return BadArgument;
    CDBRecognizedPersonRec link;
    const CatalogResult found = GetRecognizedPersonRec(descriptorID, link);
    if (Succeeded(found))
        personID = link.PERSON_ID;
    return IgnoreNotFound(found);
}

CatalogResult CDBFaceRecognitionInterface::FindPersonByManualFaceID(FaceID faceID, PersonID& personID)
{
    if (faceID.value == 0)
        return BadArgument;
    PersonID found;
    CATALOG_TRY(Tables().Get<CDBManualFacePersonTable>().FindPersonByFaceID(faceID, found));
    if (found.value != 0)
        personID = found;
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::FindPersonNameByDescriptorID(
    int64_t descriptorID, QString& name, FaceAssignment& state, double& distance)
{
    distance = 0;
    if (descriptorID == 0)
        return BadArgument;
    CDBRecognizedPersonRec link;
    const CatalogResult found = GetRecognizedPersonRec(descriptorID, link);
    if (!Succeeded(found))
        return IgnoreNotFound(found);
    state = link.ISAUTO;
    distance = link.DISTANCE;
    if (CDBPersonRec person; Succeeded(Tables().Get<CDBPersonTable>().GetRecord(link.PERSON_ID, person)))
        name = person.NAME;
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::FindPersonNameByManualFaceID(FaceID faceID, QString& name)
{
    PersonID personID;
    CATALOG_TRY(FindPersonByManualFaceID(faceID, personID));
    if (CDBPersonRec person;
        personID.value != 0 && Succeeded(Tables().Get<CDBPersonTable>().GetRecord(personID, person)))
        name = person.NAME;
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::GetPersonDescriptorList(
    std::vector<PersonID>& personIDs, CDBIDVector& descriptorIDs)
{
    return Tables().Get<CDBRecognizedPersonTable>().VisitLinks([&](const CDBRecognizedPersonRec& link) {
        if (link.PERSON_ID.value == 0 || link.DESC_ID_R <= 0)
            return;
        personIDs.push_back(link.PERSON_ID);
        descriptorIDs.Add(link.DESC_ID_R);
    });
}

CatalogResult CDBFaceRecognitionInterface::GetRecognizedPersonRec(int64_t descriptorID, CDBRecognizedPersonRec& link)
{
    return Tables().Get<CDBRecognizedPersonTable>().GetRecordByDescriptorID(descriptorID, link);
}

CatalogResult CDBFaceRecognitionInterface::GetAllRecognizedPersonRecords(
    std::unordered_map<int64_t, CDBRecognizedPersonRec>& links)
{
    return Tables().Get<CDBRecognizedPersonTable>().VisitLinks(
        [&](const CDBRecognizedPersonRec& link) { links.try_emplace(link.DESC_ID_R, link); });
}
