// CDBFaceRecognitionInterface: the faces in pictures, their descriptors, and the persons that they show.
//
// A detected face is named through its descriptor, one that was drawn by hand by its own id. What ends a method that
// takes many items leaves those before it done.
#pragma once

#include "Common/Catalog/Interfaces/CDBInterfaceBase.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Catalog/Records/CollectionClass.h"
#include "Common/Catalog/Records/FaceRecords.h"

class CDBFaceRecognitionInterface : public CDBInterfaceBase {
public:
    using CDBInterfaceBase::CDBInterfaceBase;
    using Cancelled = std::function<bool()>; // asked now and then; true ends the walk, and what was found counts

    // ---- faces; the new ones get their ids. One that has an id is stored already, so these may be asked again.
    CatalogResult AddFaces(std::vector<CDBNewFaceRec>& faces);
    // Each gets the person of the descriptor that it matched, unless its own has one.
    CatalogResult AddDetectedFaces(std::vector<CDBDetectedFaceRec>& faces);
    // What was there is deleted only when everything new is stored; faces with an id stay. `unused`: descriptors that
    // no face has any more; they are still there.
    CatalogResult ReplaceFacesForAsset(int64_t assetID, std::vector<CDBManualFaceRec>& manual,
        std::vector<CDBDetectedFaceRec>& detected, CDBIDVector& unused);
    CatalogResult DeleteFace(FaceID faceID, int64_t& descriptorID, bool& descriptorIsUnused); // which stays
    CatalogResult UpdateFaceDisplayBoundingBox(FaceID faceID, const CDBFaceBox& box, CDBFaceThumbnailRec& thumbnail);
    CatalogResult UpdateFaceBoxes(CDBNewFaceRec& face); // both, and the thumbnail: the picture was turned or cropped
    CatalogResult GetAssetFaceList(int64_t assetID, std::vector<CDBFaceRec>& faces);
    CatalogResult FaceDetectionRemoveAll(); // everything about faces and persons

    // ---- their thumbnails
    // Those without a picture are passed over. On request a person without one gets that of the face.
    CatalogResult SetFaceThumbnailInfos(std::vector<CDBFaceThumbnailRec>& thumbnails, bool personsToo);
    CatalogResult GetFaceThumbnail(FaceID faceID, CDBFaceThumbnailRec& thumbnail);
    CatalogResult GetFacesWithoutThumbnailsAssetList(CollectionClass<CDBAssetRec>& assets, AssetField::Mask fields);

    // ---- descriptors
    CatalogResult AddFaceDescriptor(CDBFaceDescriptorRec& descriptor);
    CatalogResult DeleteFaceDescriptor(int64_t descriptorID);
    CatalogResult GetDescriptorInfo(int64_t descriptorID, CDBFaceDescriptorRec& descriptor);
    CatalogResult GetFaceDescriptorList(std::vector<CDBFaceDescriptorRec>& descriptors);
    CatalogResult GetAllDescriptorIDs(CDBIDVector& descriptorIDs);

    // ---- where faces are
    struct AssetFace {
        int64_t assetID = 0;
        FaceID faceID{};
    };
    CatalogResult GetAssetFaceIDPairsByDescriptorID(int64_t descriptorID, std::vector<AssetFace>& faces);
    CatalogResult GetAssetIDsByDescriptorID(int64_t descriptorID, CDBIDVector& assetIDs);          // once for each face
    CatalogResult GetAssetIDsByFaceIDs(const std::vector<FaceID>& faceIDs, CDBIDVector& assetIDs); // 0: no such face
    CatalogResult GetAssetIDsForFaceDescriptorIDs(const CDBIDVector& descriptorIDs, CDBIDVector& assetIDs); // each once
    CatalogResult GetValidAssetIDsForFaceIDs(const std::vector<FaceID>& faceIDs, CDBIDVector& assetIDs);    // likewise
    CatalogResult DoesFolderContainFaces(int64_t folderID, bool& contains);
    CatalogResult GetFolderListContainingFaces(CollectionClass<CDBFolderRec>& folders, const Cancelled& cancelled);
    // Without a person, or with one that is only suggested
    CatalogResult GetUnnamedFaceDescriptors(CDBFacesByDescriptor& faces, const Cancelled& cancelled);
    CatalogResult GetUnnamedManualFaces(std::vector<CDBFaceRelatedInfo>& faces, const Cancelled& cancelled);

    // ---- persons
    CatalogResult AddPerson(CDBPersonRec& person);  // AlreadyExists when somebody has the name, in any letter case
    CatalogResult EditPerson(CDBPersonRec& person); // likewise
    CatalogResult DeletePerson(PersonID personID);  // the faces stay
    CatalogResult GetPersonIDByName(const QString& name, PersonID& personID);
    CatalogResult GetPersonList(std::vector<CDBPersonRec>& persons);
    CatalogResult GetPersonThumbnailInfo(PersonID personID, CDBPersonThumbnailRec& thumbnail);
    CatalogResult DoesPersonThumbnailExist(PersonID personID, bool& exists);
    CatalogResult SetPersonThumbnailInfo(CDBPersonThumbnailRec& thumbnail); // NoSuchOwner without the person

    // ---- who a face shows
    // InUse when the face is somebody else's; Rename… is for those.
    CatalogResult AssignPersonToFace(int64_t descriptorID, PersonID personID, double distance, FaceAssignment state);
    CatalogResult AssignPersonToManualFace(FaceID faceID, PersonID personID);
    // Those of somebody else are left out of `assigned`.
    CatalogResult AssignPersonToFaces(
        const std::vector<CDBRecognizedPersonRec>& faces, PersonID personID, std::vector<CDBDescriptorIDRPS>& assigned);
    CatalogResult RenameAFace(int64_t descriptorID, PersonID personID, double distance, FaceAssignment state);
    CatalogResult RenameAManualFace(FaceID faceID, PersonID personID);
    CatalogResult SetIsAutoState(int64_t descriptorID, FaceAssignment state); // nothing without a person
    CatalogResult ReassignDescriptorsFromPersonToPerson(
        PersonID from, PersonID to, std::vector<CDBDescriptorIDRPS>& moved);
    CatalogResult ReassignManualFacesFromPersonToPerson(PersonID from, PersonID to, std::vector<FaceID>& moved);

    CatalogResult UnassignPersonFromFace(int64_t descriptorID);
    CatalogResult UnassignPersonFromFaces(const CDBIDVector& descriptorIDs);
    // Only what nobody confirmed; suggestions on request. `found`: the face had a person.
    CatalogResult UnassignPersonFromFaceIfAutoAssigned(
        int64_t descriptorID, bool suggestedToo, bool& removed, bool& found, CDBRecognizedPersonRec& was);
    CatalogResult UnassignAllAutoAssignedNames(
        std::vector<CDBRecognizedPersonRec>& removed, bool suggestedToo, const Cancelled& cancelled);
    CatalogResult UnassignPersonFromManualFace(FaceID faceID);
    CatalogResult UnassignPersonFromManualFaces(const std::vector<FaceID>& faceIDs);

    // The person stays as it was when nobody is on the face.
    CatalogResult FindPersonByDescriptorID(int64_t descriptorID, PersonID& personID);
    CatalogResult FindPersonByManualFaceID(FaceID faceID, PersonID& personID);
    CatalogResult FindPersonNameByDescriptorID(
        int64_t descriptorID, QString& name, FaceAssignment& state, double& distance);
    CatalogResult FindPersonNameByManualFaceID(FaceID faceID, QString& name);
    CatalogResult GetPersonDescriptorList(std::vector<PersonID>& personIDs, CDBIDVector& descriptorIDs); // side by side
    CatalogResult GetRecognizedPersonRec(int64_t descriptorID, CDBRecognizedPersonRec& link);
    CatalogResult GetAllRecognizedPersonRecords(std::unordered_map<int64_t, CDBRecognizedPersonRec>& links);

private:
    CatalogResult AddFace(CDBNewFaceRec& face);
    CatalogResult SetThumbnail(FaceID faceID, CDBFaceThumbnailRec& thumbnail);
};
