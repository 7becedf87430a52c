// Faces, their thumbnails and descriptors. The persons are in FacePersons.cpp.
#include "Common/Catalog/Interfaces/CDBFaceRecognitionInterface.h"

#include "Common/Catalog/Interfaces/Private/CDBFolderPath.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"

#include <set>

using enum CatalogResult;

namespace {

bool HasPicture(const CDBThumbnailImage& image)
{
    return image.WIDTH > 0 && image.HEIGHT > 0;
}

bool NamesFace(FaceAssignment state)
{
    return state == FaceAssignment::ByUser || state == FaceAssignment::Automatic;
}

CDBIDVector ToVector(xbase::IdSet& ids)
{
    ids.settle();
    return std::move(ids.ids);
}

} // namespace

// --- Faces

CatalogResult CDBFaceRecognitionInterface::AddFace(CDBNewFaceRec& face)
{
    if (face.ASSET_ID == 0)
        return BadArgument;
    if (face.FACE_ID.value != 0) // stored by an attempt that had to stop
        return Success;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().AddRecord(face));
    face.thumbnail.FACE_ID = face.FACE_ID.value;
    if (!HasPicture(face.thumbnail))
        return Success;
    const CatalogResult added = Tables().Get<CDBFaceThumbTable>().AddRecord(face.thumbnail);
    return added == AlreadyExists ? Success : added;
}

CatalogResult CDBFaceRecognitionInterface::AddFaces(std::vector<CDBNewFaceRec>& faces)
{
    CATALOG_TRY(CheckWritable());
    for (CDBNewFaceRec& face : faces)
        CATALOG_TRY(AddFace(face));
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::AddDetectedFaces(std::vector<CDBDetectedFaceRec>& faces)
{
    CATALOG_TRY(CheckWritable());
    auto& persons = Tables().Get<CDBRecognizedPersonTable>();
    for (CDBDetectedFaceRec& face : faces) {
        if (face.DESC_ID > 0 && face.ISMANUAL)
            return BadArgument;
        CATALOG_TRY(AddFace(face));
        if (face.matchedDescriptorID <= 0 || face.DESC_ID <= 0)
            continue;
        CDBRecognizedPersonRec match;
        const CatalogResult found = persons.GetRecordByDescriptorID(face.matchedDescriptorID, match);
        CATALOG_TRY(IgnoreNotFound(found));
        if (!Succeeded(found))
            continue;
        CDBRecognizedPersonRec link{.DESC_ID_R = face.DESC_ID,
            .PERSON_ID = match.PERSON_ID,
            .ISAUTO = face.assignment,
            .DISTANCE = face.distance};
        if (const CatalogResult named = persons.AddRecord(link); named != InUse) // it is somebody else's already
            CATALOG_TRY(named);
    }
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::ReplaceFacesForAsset(int64_t assetID, std::vector<CDBManualFaceRec>& manual,
    std::vector<CDBDetectedFaceRec>& detected, CDBIDVector& unused)
{
    unused.Clear();
    if (std::ranges::any_of(manual, [](const auto& face) { return face.DESC_ID > 0 || !face.ISMANUAL; }))
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    std::set<FaceID> kept;
    for (const CDBFaceRec& face : manual)
        kept.insert(face.FACE_ID);
    for (const CDBFaceRec& face : detected)
        kept.insert(face.FACE_ID);
    std::vector<CDBFaceRec> old;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().GetFacesOfAsset(assetID, old));
    std::erase_if(old, [&](const CDBFaceRec& face) { return kept.contains(face.FACE_ID); });

    // The new ones first: a descriptor that an old and a new face share keeps its person.
    const auto add = [&] {
        CATALOG_TRY(AddDetectedFaces(detected));
        for (CDBManualFaceRec& face : manual) {
            CATALOG_TRY(AddFace(face));
            if (CDBManualFacePersonRec link{.FACE_ID = face.FACE_ID, .PERSON_ID = face.personID};
                face.personID.value != 0)
                CATALOG_TRY(Tables().Get<CDBManualFacePersonTable>().AddRecord(link));
        }
        return Success;
    };
    int64_t descriptorID = 0;
    bool isUnused = false;
    if (const CatalogResult added = add(); added != Success) {
        const auto takeBack = [&](CDBFaceRec& face) {
            if (face.FACE_ID.value == 0 || kept.contains(face.FACE_ID))
                return;
            if (!Succeeded(DeleteFace(face.FACE_ID, descriptorID, isUnused)))
                qWarning("a face that was added stays, though others couldn't be");
            face.FACE_ID = {};
        };
        std::ranges::for_each(detected, takeBack);
        std::ranges::for_each(manual, takeBack);
        return added;
    }

    CatalogResult result = Success;
    for (const CDBFaceRec& face : old) {
        const CatalogResult deleted = DeleteFace(face.FACE_ID, descriptorID, isUnused);
        if (Succeeded(result))
            result = deleted;
        if (Succeeded(deleted) && isUnused)
            unused.Add(descriptorID);
    }
    if (!Succeeded(result))
        unused.Clear();
    return result;
}

CatalogResult CDBFaceRecognitionInterface::DeleteFace(FaceID faceID, int64_t& descriptorID, bool& descriptorIsUnused)
{
    descriptorID = 0;
    descriptorIsUnused = false;
    if (faceID.value == 0)
        return BadArgument;
    CATALOG_TRY(CheckWritable());
    CDBFaceTable::Deleted deleted;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().DeleteFace(faceID, deleted));
    descriptorID = deleted.descriptorID;
    descriptorIsUnused = deleted.descriptorIsUnused;
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBFaceThumbTable>().DeleteImages(faceID.value)));
    if (descriptorIsUnused)
        CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBRecognizedPersonTable>().DeleteByDescriptorID(descriptorID)));
    if (deleted.wasManual)
        CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBManualFacePersonTable>().DeleteByFaceID(faceID)));
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::UpdateFaceDisplayBoundingBox(
    FaceID faceID, const CDBFaceBox& box, CDBFaceThumbnailRec& thumbnail)
{
    CATALOG_TRY(CheckWritable());
    CATALOG_TRY(Tables().Get<CDBFaceTable>().UpdateDisplayBoundingBox(faceID, box));
    return SetThumbnail(faceID, thumbnail);
}

CatalogResult CDBFaceRecognitionInterface::UpdateFaceBoxes(CDBNewFaceRec& face)
{
    CATALOG_TRY(CheckWritable());
    CATALOG_TRY(Tables().Get<CDBFaceTable>().EditRecord(face));
    return SetThumbnail(face.FACE_ID, face.thumbnail);
}

CatalogResult CDBFaceRecognitionInterface::GetAssetFaceList(int64_t assetID, std::vector<CDBFaceRec>& faces)
{
    return Tables().Get<CDBFaceTable>().GetFacesOfAsset(assetID, faces);
}

CatalogResult CDBFaceRecognitionInterface::FaceDetectionRemoveAll()
{
    CATALOG_TRY(CheckWritable());
    const auto removeAll = [this]<class... Table>(std::type_identity<Table>...) {
        CatalogResult result = Success;
        static_cast<void>((Succeeded(result = Tables().Get<Table>().DeleteAllRecords()) && ...));
        return result;
    };
    CATALOG_TRY(removeAll(std::type_identity<CDBPersonThumbTable>(), std::type_identity<CDBRecognizedPersonTable>(),
        std::type_identity<CDBManualFacePersonTable>(), std::type_identity<CDBFaceThumbTable>(),
        std::type_identity<CDBFaceTable>(), std::type_identity<CDBPersonTable>(),
        std::type_identity<CDBFaceDescriptorTable>()));
    auto& assets = Tables().Get<CDBAssetTable>();
    CATALOG_TRY(assets.ResetFaceScanState());
    return assets.ClearFaceEmbedPending();
}

// --- Their thumbnails

CatalogResult CDBFaceRecognitionInterface::SetThumbnail(FaceID faceID, CDBFaceThumbnailRec& thumbnail)
{
    auto& thumbnails = Tables().Get<CDBFaceThumbTable>();
    thumbnail.FACE_ID = faceID.value;
    if (!HasPicture(thumbnail))
        return IgnoreNotFound(thumbnails.DeleteImages(faceID.value));
    return thumbnails.HasImage(faceID.value) ? thumbnails.UpdateRecord(thumbnail) : thumbnails.AddRecord(thumbnail);
}

CatalogResult CDBFaceRecognitionInterface::SetFaceThumbnailInfos(
    std::vector<CDBFaceThumbnailRec>& thumbnails, bool personsToo)
{
    CATALOG_TRY(CheckWritable());
    auto& pictures = Tables().Get<CDBPersonThumbTable>();
    for (CDBFaceThumbnailRec& thumbnail : thumbnails) {
        if (thumbnail.FACE_ID == 0 || thumbnail.THUMBNAIL.isEmpty())
            continue;
        const bool isFirst = !Tables().Get<CDBFaceThumbTable>().HasImage(thumbnail.FACE_ID);
        CATALOG_TRY(SetThumbnail({thumbnail.FACE_ID}, thumbnail));
        PersonID personID;
        if (!isFirst || !personsToo
            || !Succeeded(Tables().Get<CDBFaceTable>().FindPersonOfFace({thumbnail.FACE_ID}, personID))
            || personID.value == 0 || pictures.HasImage(personID.value))
            continue;
        CDBPersonThumbnailRec picture;
        static_cast<CDBThumbnailImage&>(picture) = thumbnail;
        picture.PERSON_ID = personID.value;
        CATALOG_TRY(pictures.AddRecord(picture));
    }
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::GetFaceThumbnail(FaceID faceID, CDBFaceThumbnailRec& thumbnail)
{
    return Tables().Get<CDBFaceThumbTable>().GetImage(faceID.value, thumbnail);
}

CatalogResult CDBFaceRecognitionInterface::GetFacesWithoutThumbnailsAssetList(
    CollectionClass<CDBAssetRec>& assets, AssetField::Mask fields)
{
    CDBIDVector assetIDs;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().GetAssetsWithoutFaceThumbnails(assetIDs));
    CDBFolderPath paths(Tables());
    for (const int64_t assetID : assetIDs) {
        CDBAssetRec record;
        const CatalogResult read = Tables().Get<CDBAssetTable>().GetAssetInfo(assetID, fields, {}, record);
        CATALOG_TRY(IgnoreNotFound(read));
        if (!Succeeded(read))
            continue;
        CATALOG_TRY(paths.Complete(record, fields));
        assets.Add(assetID, std::move(record));
    }
    return Success;
}

// --- Descriptors

CatalogResult CDBFaceRecognitionInterface::AddFaceDescriptor(CDBFaceDescriptorRec& descriptor)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFaceDescriptorTable>().AddRecord(descriptor);
}

CatalogResult CDBFaceRecognitionInterface::DeleteFaceDescriptor(int64_t descriptorID)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFaceDescriptorTable>().DeleteRecordByID(descriptorID);
}

CatalogResult CDBFaceRecognitionInterface::GetDescriptorInfo(int64_t descriptorID, CDBFaceDescriptorRec& descriptor)
{
    return Tables().Get<CDBFaceDescriptorTable>().GetRecord(descriptorID, descriptor);
}

CatalogResult CDBFaceRecognitionInterface::GetFaceDescriptorList(std::vector<CDBFaceDescriptorRec>& descriptors)
{
    return Tables().Get<CDBFaceDescriptorTable>().VisitRecords(
        [&](CDBFaceDescriptorRec& descriptor) { descriptors.push_back(std::move(descriptor)); });
}

CatalogResult CDBFaceRecognitionInterface::GetAllDescriptorIDs(CDBIDVector& descriptorIDs)
{
    return Tables().Get<CDBFaceDescriptorTable>().GetIDs(descriptorIDs);
}

// --- Where faces are

CatalogResult CDBFaceRecognitionInterface::GetAssetFaceIDPairsByDescriptorID(
    int64_t descriptorID, std::vector<AssetFace>& faces)
{
    std::vector<CDBFaceRec> found;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().GetFacesOfDescriptor(descriptorID, found));
    for (const CDBFaceRec& face : found)
        faces.push_back({face.ASSET_ID, face.FACE_ID});
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::GetAssetIDsByDescriptorID(int64_t descriptorID, CDBIDVector& assetIDs)
{
    std::vector<AssetFace> faces;
    CATALOG_TRY(GetAssetFaceIDPairsByDescriptorID(descriptorID, faces));
    for (const AssetFace& face : faces)
        assetIDs.Add(face.assetID);
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::GetAssetIDsByFaceIDs(
    const std::vector<FaceID>& faceIDs, CDBIDVector& assetIDs)
{
    assetIDs.Clear();
    for (const FaceID faceID : faceIDs) {
        int64_t assetID = 0;
        CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBFaceTable>().GetAssetIDOfFace(faceID, assetID)));
        assetIDs.Add(assetID);
    }
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::GetAssetIDsForFaceDescriptorIDs(
    const CDBIDVector& descriptorIDs, CDBIDVector& assetIDs)
{
    xbase::IdSet assets;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().GetAssetIDsForDescriptorIDs(descriptorIDs, assets));
    assetIDs.Append(ToVector(assets));
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::GetValidAssetIDsForFaceIDs(
    const std::vector<FaceID>& faceIDs, CDBIDVector& assetIDs)
{
    CDBIDVector ids;
    for (const FaceID faceID : faceIDs)
        ids.Add(faceID.value);
    xbase::IdSet assets;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().GetValidAssetIDsForFaceIDs(ids, assets));
    assetIDs.Append(ToVector(assets));
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::DoesFolderContainFaces(int64_t folderID, bool& contains)
{
    contains = false;
    auto& assets = Tables().Get<CDBAssetTable>();
    const CatalogResult result = assets.VisitFolder(folderID, [&] {
        contains = !assets.IsOnline() && Tables().Get<CDBFaceTable>().HasFaces(assets.CurrentAssetID());
        return contains ? CatalogResult::Cancelled : Success;
    });
    return contains ? Success : result;
}

CatalogResult CDBFaceRecognitionInterface::GetFolderListContainingFaces(
    CollectionClass<CDBFolderRec>& folders, const Cancelled& cancelled)
{
    CDBIDVector assetIDs;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().VisitAssets([&](int64_t assetID) {
        assetIDs.Add(assetID);
        return !cancelled || !cancelled();
    }));
    for (const int64_t assetID : assetIDs) {
        int64_t folderID = 0;
        if (cancelled && cancelled())
            break;
        CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBAssetTable>().GetShownFolderID(assetID, folderID)));
        if (folderID == 0 || folders.Contains(folderID))
            continue;
        CDBFolderRec folder;
        CATALOG_TRY(Tables().Get<CDBFolderTable>().GetRecord(folderID, folder));
        folders.Add(folderID, std::move(folder));
    }
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::GetUnnamedFaceDescriptors(
    CDBFacesByDescriptor& faces, const Cancelled& cancelled)
{
    std::unordered_set<int64_t> named;
    CATALOG_TRY(Tables().Get<CDBRecognizedPersonTable>().VisitLinks([&](const CDBRecognizedPersonRec& link) {
        if (NamesFace(link.ISAUTO))
            named.insert(link.DESC_ID_R);
    }));
    bool stopped = false;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().VisitFaces([&](const CDBFaceRec& face) {
        stopped = stopped || (cancelled && cancelled());
        if (!stopped && face.DESC_ID > 0 && !named.contains(face.DESC_ID))
            faces[face.DESC_ID].push_back({face.FACE_ID, face.ASSET_ID});
    }));
    std::unordered_map<int64_t, int64_t> folders; // of assets
    for (auto& [descriptorID, group] : faces) {
        for (CDBFaceRelatedInfo& face : group) {
            if (stopped || (cancelled && cancelled()))
                return Success;
            const auto [folder, isNew] = folders.try_emplace(face.assetID);
            if (isNew)
                CATALOG_TRY(
                    IgnoreNotFound(Tables().Get<CDBAssetTable>().GetShownFolderID(face.assetID, folder->second)));
            face.folderID = folder->second;
        }
        std::erase_if(group, [](const CDBFaceRelatedInfo& face) { return face.folderID == 0; });
    }
    std::erase_if(faces, [](const auto& descriptor) { return descriptor.second.empty(); });
    return Success;
}

CatalogResult CDBFaceRecognitionInterface::GetUnnamedManualFaces(
    std::vector<CDBFaceRelatedInfo>& faces, const Cancelled& cancelled)
{
    std::vector<CDBFaceRelatedInfo> manual;
    CATALOG_TRY(Tables().Get<CDBFaceTable>().VisitFaces([&](const CDBFaceRec& face) {
        if (face.ISMANUAL)
            manual.push_back({face.FACE_ID, face.ASSET_ID});
    }));
    for (CDBFaceRelatedInfo& face : manual) {
        if (cancelled && cancelled())
            break;
        if (Tables().Get<CDBManualFacePersonTable>().HasFace(face.faceID))
            continue;
        CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBAssetTable>().GetShownFolderID(face.assetID, face.folderID)));
        if (face.folderID != 0)
            faces.push_back(face);
    }
    return Success;
}
