#include "Products/Mirell/FaceTools/FaceNaming.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Records/CDBSearchCriteria.h"
#include "Common/Faces/CFaceCatalog.h"

using enum FaceAssignment;
using Request = CDatabaseRequestManager;

namespace {

void NameSimilarFaces(CCatalogPeople& people, int64_t descriptorID, PersonID personID)
{
    if (descriptorID != 0 && !people.Faces().PropagateLabelToNeighbours(descriptorID, personID))
        qWarning("some faces that look alike didn't get the name");
}

void GivePicture(CCatalogPeople& people, const DirEntryRefCountPtr& entry, FaceID faceID, PersonID personID)
{
    CDatabaseAccess* const database = entry->GetDataManager()->GetDatabase();
    if (!database || people.Persons().PersonThumbnailExists(personID))
        return;
    if (const orv::CDIBPtr picture = CFaceCatalog(*database).GetFaceThumbnail(faceID))
        people.Persons().SetPersonThumbnail(personID, picture);
    else
        people.MakeThumbnails(entry); // the person gets it, too
}

// Somebody corrects a name that was on this face alone: its mistyped person would stay in every list.
bool RemoveIfWithoutFaces(CPersonDataManager& persons, CDatabaseAccess& database, PersonID personID)
{
    int64_t count = 0;
    return CFaceCatalog(database).Do(Request::GetPersonFaceCount,
               Request::WhichFaces{.personID = personID, .links = SearchFlag::ConfirmedLinks, .withWaiting = true},
               count)
        && count == 0 && persons.DeletePerson(personID);
}

} // namespace

std::optional<std::vector<StoredFace>> ReadFaces(
    const DirEntryRefCountPtr& entry, int page, CPersonDataManager& persons)
{
    CDatabaseAccess* const database = entry->GetDataManager()->GetDatabase();
    if (!database)
        return {};
    const int64_t assetID = entry->GetAssetID(LoadMode::Catalog);
    if (assetID == 0)
        return std::vector<StoredFace>();
    const CFaceCatalog catalog(*database);
    std::vector<CDBFaceRec> records;
    if (!catalog.Read(Request::GetAssetFaceList, records, assetID))
        return {};
    std::vector<StoredFace> faces;
    for (const CDBFaceRec& record : records) {
        if (record.PAGE_NUM != page)
            continue;
        StoredFace& face = faces.emplace_back(record);
        CDBRecognizedPersonRec link;
        if (record.DESC_ID == 0) {
            if (const auto person = persons.GetPersonOfFace(0, record.FACE_ID)) {
                face.personID = person->PERSON_ID;
                face.state = ByUser;
                face.name = person->NAME;
            }
        } else if (catalog.Do(Request::GetRecognizedPersonRec, record.DESC_ID, link)) {
            face.personID = link.PERSON_ID;
            face.state = link.ISAUTO;
            if (NamesFace(link.ISAUTO) || link.ISAUTO == Suggested)
                face.name = persons.GetPersonNameOfFace(record.DESC_ID);
        }
    }
    return faces;
}

bool AnswerSuggestion(CCatalogPeople& people, const StoredFace& face, bool isRight)
{
    const int64_t descriptorID = face.record.DESC_ID;
    if (face.state != Suggested)
        return true; // somebody was quicker
    if (!isRight)
        return people.Persons().DenyFace(descriptorID, face.personID);
    if (!people.Persons().ConfirmFace(descriptorID, face.personID))
        return false;
    NameSimilarFaces(people, descriptorID, face.personID);
    return true;
}

bool NameFace(CCatalogPeople& people, const DirEntryRefCountPtr& entry, const StoredFace& face, const QString& typed)
{
    CPersonDataManager& persons = people.Persons();
    const QString name = typed.trimmed();
    const int64_t descriptorID = face.record.DESC_ID;
    const FaceID faceID = face.record.FACE_ID, manualID = descriptorID == 0 ? faceID : FaceID();
    const bool isSame = name.compare(face.name, Qt::CaseInsensitive) == 0;

    if (face.state == Suggested && (isSame || name.isEmpty()))
        return AnswerSuggestion(people, face, isSame);
    if (name == face.name)
        return true;
    if (name.isEmpty())
        return persons.UnassignFace(descriptorID, {.assetID = face.record.ASSET_ID, .faceID = manualID});
    if (isSame)
        return persons.RenamePersonOfFace(descriptorID, manualID, name);

    bool isNew = false;
    const PersonID personID = persons.FindOrAddPerson(name, &isNew);
    if (personID.value == 0)
        return false;
    if (!(face.personID.value == 0 ? persons.AssignPersonToFace(descriptorID, manualID, personID)
                                   : persons.RenameFace(descriptorID, manualID, personID))) {
        if (isNew)
            persons.DeletePerson(personID);
        return false;
    }
    CDatabaseAccess* const database = entry->GetDataManager()->GetDatabase();
    if (!NamesFace(face.state)
        || (face.state == ByUser && database && RemoveIfWithoutFaces(persons, *database, face.personID)))
        NameSimilarFaces(people, descriptorID, personID);
    GivePicture(people, entry, faceID, personID);
    return true;
}
