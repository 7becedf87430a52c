#include "Common/Catalog/Interfaces/CDBFaceRecognitionQueryInterface.h"

#include "Common/Catalog/Records/CDBSearchCriteria.h"
#include "Common/Catalog/Records/CQueryResultQueue.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"

using enum CatalogResult;

namespace {

constexpr uint32_t AllLinks = SearchFlag::ConfirmedLinks | SearchFlag::SuggestedLinks | SearchFlag::OtherLinks;

bool Counts(uint32_t links, FaceAssignment state)
{
    const uint32_t kind = state == FaceAssignment::Suggested ? SearchFlag::SuggestedLinks
        : state == FaceAssignment::Denied                    ? SearchFlag::OtherLinks
                                                             : SearchFlag::ConfirmedLinks;
    return !(links & AllLinks) || links & kind;
}

// Hands a search's results on in pieces.
template<class Item>
class Pieces {
public:
    explicit Pieces(CQueryResultQueue& queue)
        : m_queue(queue)
    {
    }
    bool Add(const Item& item) // false: nobody reads any more
    {
        constexpr size_t Size = 100;
        constexpr int SomewhereOnTheWay = 50;
        m_piece->push_back(item);
        return m_piece->size() < Size
            || (m_isRead = m_queue.Post(std::exchange(m_piece, std::make_shared<Piece>()), 0, SomewhereOnTheWay));
    }
    CatalogResult Finish(CatalogResult result)
    {
        if (!m_isRead)
            return CatalogResult::Cancelled;
        if (!Succeeded(result)) {
            m_queue.Post({}, static_cast<int>(result), 100);
            return result;
        }
        return m_queue.Post(m_piece, static_cast<int>(Done), 100) ? Success : CatalogResult::Cancelled;
    }

private:
    using Piece = std::vector<Item>;
    CQueryResultQueue& m_queue;
    std::shared_ptr<Piece> m_piece = std::make_shared<Piece>();
    bool m_isRead = true;
};

} // namespace

CatalogResult CDBFaceRecognitionQueryInterface::GetFilesInFolder(int64_t folderID, CDBIDVector& assetIDs)
{
    auto& assets = Tables().Get<CDBAssetTable>();
    return assets.VisitFolder(folderID, [&] {
        if (!assets.IsFolderItem() && !assets.IsOnline())
            assetIDs.Add(assets.CurrentAssetID());
        return Success;
    });
}

CatalogResult CDBFaceRecognitionQueryInterface::VisitPersonFaces(const PersonFaces& which, const Visitor& visit)
{
    CDBIDVector inFolder;
    if (which.folderID > 0) {
        CATALOG_TRY(GetFilesInFolder(which.folderID, inFolder));
        if (inFolder.IsEmpty())
            return Success;
    }
    const std::unordered_set<int64_t> wanted(inFolder.begin(), inFolder.end());
    CatalogResult known = Success;
    const auto isWanted = [&](int64_t assetID) {
        int64_t folderID = 0;
        if (which.folderID > 0 || which.withWaiting)
            return wanted.empty() || wanted.contains(assetID);
        if (Succeeded(known))
            known = IgnoreNotFound(Tables().Get<CDBAssetTable>().GetShownFolderID(assetID, folderID));
        return folderID != 0;
    };

    auto& faces = Tables().Get<CDBFaceTable>();
    std::vector<CDBRecognizedPersonRec> links;
    CATALOG_TRY(Tables().Get<CDBRecognizedPersonTable>().VisitPerson(which.personID, [&](const auto& link) {
        if (Counts(which.links, link.ISAUTO))
            links.push_back(link);
    }));
    for (const CDBRecognizedPersonRec& link : links) {
        std::vector<CDBFaceRec> found;
        CATALOG_TRY(faces.GetFacesOfDescriptor(link.DESC_ID_R, found));
        for (const CDBFaceRec& face : found)
            if (isWanted(face.ASSET_ID) && !visit({face.FACE_ID, face.ASSET_ID, link.ISAUTO, link.DESC_ID_R}))
                return Success;
    }
    if (!Counts(which.links, FaceAssignment::ByUser))
        return known;
    std::vector<FaceID> manual;
    CATALOG_TRY(Tables().Get<CDBManualFacePersonTable>().GetFacesOfPerson(which.personID, manual));
    for (const FaceID faceID : manual) {
        int64_t assetID = 0;
        CATALOG_TRY(IgnoreNotFound(faces.GetAssetIDOfFace(faceID, assetID)));
        if (assetID != 0 && isWanted(assetID) && !visit({faceID, assetID}))
            return Success;
    }
    return known;
}

CatalogResult CDBFaceRecognitionQueryInterface::GetPersonFaceAssetList(
    const PersonFaces& which, std::vector<CDBFaceAssetRec>& faces)
{
    return VisitPersonFaces(which, [&](const CDBFaceAssetRec& face) { return faces.push_back(face), true; });
}

CatalogResult CDBFaceRecognitionQueryInterface::GetPersonFaceCount(const PersonFaces& which, int64_t& count)
{
    count = 0;
    return VisitPersonFaces(which, [&](const CDBFaceAssetRec&) { return ++count, true; });
}

CatalogResult CDBFaceRecognitionQueryInterface::VisitPersonsInFolder(
    int64_t folderID, uint32_t links, const std::function<bool(PersonID)>& visit)
{
    if (folderID == 0) {
        CDBIDVector all;
        CATALOG_TRY(Tables().Get<CDBPersonTable>().GetIDs(all));
        for (const int64_t personID : all)
            if (!visit({personID}))
                break;
        return Success;
    }
    CDBIDVector assetIDs;
    CDBIDSet manual, descriptors;
    CATALOG_TRY(GetFilesInFolder(folderID, assetIDs));
    CATALOG_TRY(Tables().Get<CDBFaceTable>().CollectDescriptorsAndManualFaces(assetIDs, manual, descriptors));
    for (const int64_t descriptorID : descriptors) {
        CDBRecognizedPersonRec link;
        const CatalogResult found
            = Tables().Get<CDBRecognizedPersonTable>().GetRecordByDescriptorID(descriptorID, link);
        CATALOG_TRY(IgnoreNotFound(found));
        if (Succeeded(found) && Counts(links, link.ISAUTO) && !visit(link.PERSON_ID))
            return Success;
    }
    if (Counts(links, FaceAssignment::ByUser))
        for (const int64_t faceID : manual) {
            PersonID personID;
            CATALOG_TRY(Tables().Get<CDBManualFacePersonTable>().FindPersonByFaceID({faceID}, personID));
            if (personID.value != 0 && !visit(personID))
                return Success;
        }
    return Success;
}

CatalogResult CDBFaceRecognitionQueryInterface::GetPersonIDList(
    int64_t folderID, uint32_t links, std::set<PersonID>& personIDs, const Cancelled& cancelled)
{
    return VisitPersonsInFolder(folderID, links, [&](PersonID personID) {
        personIDs.insert(personID);
        return !cancelled || !cancelled();
    });
}

CatalogResult CDBFaceRecognitionQueryInterface::GetAllFolderPersonFaceAssetList(
    uint32_t links, CDBFolderPersonFaces& faces, const Cancelled& cancelled)
{
    std::vector<std::pair<PersonID, CDBFaceAssetRec>> found;
    std::unordered_map<int64_t, CDBRecognizedPersonRec> persons;
    CATALOG_TRY(Tables().Get<CDBRecognizedPersonTable>().VisitLinks([&](const CDBRecognizedPersonRec& link) {
        if (Counts(links, link.ISAUTO))
            persons.try_emplace(link.DESC_ID_R, link);
    }));
    std::vector<CDBFaceAssetRec> manual;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().VisitFaces([&](const CDBFaceRec& face) {
        if (const auto person = persons.find(face.DESC_ID); person != persons.end())
            found.push_back(
                {person->second.PERSON_ID, {face.FACE_ID, face.ASSET_ID, person->second.ISAUTO, face.DESC_ID}});
        else if (face.ISMANUAL && Counts(links, FaceAssignment::ByUser))
            manual.push_back({face.FACE_ID, face.ASSET_ID});
    }));
    for (const CDBFaceAssetRec& face : manual) {
        PersonID personID;
        CATALOG_TRY(Tables().Get<CDBManualFacePersonTable>().FindPersonByFaceID(face.faceID, personID));
        found.push_back({personID, face});
    }

    std::unordered_map<int64_t, int64_t> folders; // of assets
    for (const auto& [personID, face] : found) {
        if (cancelled && cancelled())
            return CatalogResult::Cancelled;
        const auto [folder, isNew] = folders.try_emplace(face.assetID);
        if (isNew)
            CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBAssetTable>().GetShownFolderID(face.assetID, folder->second)));
        if (folder->second != 0 && personID.value != 0)
            faces[folder->second][personID].push_back(face);
    }
    return Success;
}

// --- In pieces

CatalogResult CDBFaceRecognitionQueryInterface::QueuePersonFaceAssetList(
    const PersonFaces& which, CQueryResultQueue& results)
{
    Pieces<CDBFaceAssetRec> pieces(results);
    return pieces.Finish(VisitPersonFaces(which, [&](const CDBFaceAssetRec& face) { return pieces.Add(face); }));
}

CatalogResult CDBFaceRecognitionQueryInterface::QueuePersonIDList(const PersonFaces& which, CQueryResultQueue& results)
{
    Pieces<PersonID> pieces(results);
    std::set<PersonID> known;
    return pieces.Finish(VisitPersonsInFolder(which.folderID, which.links,
        [&](PersonID personID) { return !known.insert(personID).second || pieces.Add(personID); }));
}

CatalogResult CDBFaceRecognitionQueryInterface::QueueAllFolderPersonFaceAssetList(
    const PersonFaces& which, CQueryResultQueue& results)
{
    const auto faces = std::make_shared<CDBFolderPersonFaces>();
    const CatalogResult result
        = GetAllFolderPersonFaceAssetList(which.links, *faces, [&] { return !results.IsOpen(); });
    if (!Succeeded(result)) {
        results.Post({}, static_cast<int>(result), 100);
        return result;
    }
    return results.Post(faces, static_cast<int>(Done), 100) ? Success : CatalogResult::Cancelled;
}
