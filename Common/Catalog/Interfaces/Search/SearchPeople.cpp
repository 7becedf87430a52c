// Searches by the people in the pictures.
#include "Common/Catalog/Interfaces/Search/CDBSearch.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"

using enum CatalogResult;

namespace {

// Which links between faces and persons count. Without a wish only those that nobody has judged or compared.
bool Counts(uint32_t flags, FaceAssignment assignment)
{
    using namespace SearchFlag;
    if (!(flags & (ConfirmedLinks | SuggestedLinks | OtherLinks)))
        return assignment == FaceAssignment::NotAutomatic;
    switch (assignment) {
    case FaceAssignment::Suggested:
        return flags & SuggestedLinks;
    case FaceAssignment::Denied:
        return flags & OtherLinks;
    default:
        return flags & ConfirmedLinks;
    }
}

bool ManualFacesCount(uint32_t flags)
{
    using namespace SearchFlag;
    return (flags & ConfirmedLinks) || !(flags & (SuggestedLinks | OtherLinks));
}

CatalogResult CollectAssetsOfDescriptors(CDBFaceTable& faces, const CDBIDVector& descriptorIDs, xbase::IdSet& assetIDs)
{
    for (const int64_t descriptorID : descriptorIDs) {
        std::vector<CDBFaceRec> found;
        CATALOG_TRY(faces.GetFacesOfDescriptor(descriptorID, found));
        for (const CDBFaceRec& face : found)
            assetIDs.add(face.ASSET_ID);
    }
    return Success;
}

CatalogResult CollectAssetsOfFaces(
    CDBFaceTable& faces, const std::vector<DB_FaceTable_FaceID>& faceIDs, xbase::IdSet& assetIDs)
{
    for (const DB_FaceTable_FaceID faceID : faceIDs) {
        int64_t assetID = 0;
        const CatalogResult found = faces.GetAssetIDOfFace(faceID, assetID);
        CATALOG_TRY(IgnoreNotFound(found));
        if (Succeeded(found))
            assetIDs.add(assetID);
    }
    return Success;
}

} // namespace

CatalogResult CDBSearch::CollectPersonAssets(int64_t personID, xbase::IdSet& assetIDs)
{
    auto& faces = m_tables.Get<CDBFaceTable>();
    CDBIDVector descriptorIDs;
    CATALOG_TRY(m_tables.Get<CDBRecognizedPersonTable>().VisitPerson({personID}, [&](const auto& link) {
        if (Counts(m_criteria.flags, link.ISAUTO))
            descriptorIDs.Add(link.DESC_ID_R);
    }));
    CATALOG_TRY(CollectAssetsOfDescriptors(faces, descriptorIDs, assetIDs));
    if (!ManualFacesCount(m_criteria.flags))
        return Success;
    std::vector<DB_FaceTable_FaceID> manual;
    CATALOG_TRY(m_tables.Get<CDBManualFacePersonTable>().GetFacesOfPerson({personID}, manual));
    return CollectAssetsOfFaces(faces, manual, assetIDs);
}

CatalogResult CDBSearch::AddPersons()
{
    if (m_criteria.personIDs.IsEmpty())
        return AddFaces();
    xbase::IdSet any;
    for (const int64_t personID : m_criteria.personIDs) {
        xbase::IdSet ofPerson;
        CATALOG_TRY(CollectPersonAssets(personID, ofPerson));
        if (Has(SearchFlag::EveryPerson))
            Restrict(ofPerson);
        else
            any.unite(ofPerson);
    }
    if (!Has(SearchFlag::EveryPerson))
        Restrict(any);
    return Success;
}

// Faces in a certain state, whoever they show.
CatalogResult CDBSearch::AddFaces()
{
    using namespace SearchFlag;
    auto& faces = m_tables.Get<CDBFaceTable>();
    auto& persons = m_tables.Get<CDBRecognizedPersonTable>();
    xbase::IdSet assetIDs;
    if (Has(UnnamedFaces)) {
        CATALOG_TRY(faces.VisitFaces([&](const CDBFaceRec& face) {
            CDBRecognizedPersonRec link;
            const bool recognized = Succeeded(persons.GetRecordByDescriptorID(face.DESC_ID, link));
            if (recognized ? link.ISAUTO == FaceAssignment::Denied
                           : !m_tables.Get<CDBManualFacePersonTable>().HasFace(face.FACE_ID))
                assetIDs.add(face.ASSET_ID);
        }));
    } else if (Has(AutomaticFaces | SuggestedFaces)) {
        CDBIDVector descriptorIDs;
        const FaceAssignment state = Has(AutomaticFaces) ? FaceAssignment::Automatic : FaceAssignment::Suggested;
        CATALOG_TRY(persons.VisitState(state, [&](const auto& link) { descriptorIDs.Add(link.DESC_ID_R); }));
        CATALOG_TRY(CollectAssetsOfDescriptors(faces, descriptorIDs, assetIDs));
    } else {
        return Success;
    }
    Restrict(assetIDs);
    return Success;
}

CatalogResult CDBSearch::CollectAssetsOfNamedPersons(const CWordMatch& words, xbase::IdSet& assetIDs)
{
    using namespace SearchFlag;
    // Unlike a search for a person, one for a name also takes confirmed and suggested links when nothing is wished.
    const auto counts = [&](FaceAssignment assignment) {
        if (assignment == FaceAssignment::Denied)
            return false;
        const bool suggested = assignment == FaceAssignment::Suggested;
        return Has(ConfirmedLinks) ? !suggested || Has(SuggestedLinks) : !Has(SuggestedLinks) || suggested;
    };
    auto& faces = m_tables.Get<CDBFaceTable>();
    CollectionClassBase<DB_PersonTable_PersonID, CDBPersonRec> persons;
    CATALOG_TRY(m_tables.Get<CDBPersonTable>().GetRecordList(persons));
    for (const CDBPersonRec& person : persons) {
        if (!words.In(person.NAME))
            continue;
        CDBIDVector descriptorIDs;
        CATALOG_TRY(m_tables.Get<CDBRecognizedPersonTable>().VisitPerson(person.PERSON_ID, [&](const auto& link) {
            if (counts(link.ISAUTO))
                descriptorIDs.Add(link.DESC_ID_R);
        }));
        CATALOG_TRY(CollectAssetsOfDescriptors(faces, descriptorIDs, assetIDs));
        if (Has(ConfirmedLinks) || !Has(SuggestedLinks)) {
            std::vector<DB_FaceTable_FaceID> manual;
            CATALOG_TRY(m_tables.Get<CDBManualFacePersonTable>().GetFacesOfPerson(person.PERSON_ID, manual));
            CATALOG_TRY(CollectAssetsOfFaces(faces, manual, assetIDs));
        }
    }
    return Success;
}
