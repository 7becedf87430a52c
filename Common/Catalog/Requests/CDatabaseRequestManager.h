// CDatabaseRequestManager: everything that may be asked of a catalog, by name.
//
//     CLocalDatabase database(folder);
//     if (CDatabaseRequestManager::GetKeywordTree(&database, id, tree) == CatalogResult::Done)
//
// A request is declared by its line here; what it takes and answers stands with the method of the same name.
// Any thread may ask; the answer may have to wait for a disk, so never on the window's thread.
#pragma once

#include "Common/Catalog/Interfaces/CDBAcceleratorInterface.h"
#include "Common/Catalog/Interfaces/CDBActivityInterface.h"
#include "Common/Catalog/Interfaces/CDBAssetInterface.h"
#include "Common/Catalog/Interfaces/CDBCategoryInterface.h"
#include "Common/Catalog/Interfaces/CDBCollectionInterface.h"
#include "Common/Catalog/Interfaces/CDBFaceRecognitionInterface.h"
#include "Common/Catalog/Interfaces/CDBFaceRecognitionQueryInterface.h"
#include "Common/Catalog/Interfaces/CDBFieldSetInterface.h"
#include "Common/Catalog/Interfaces/CDBFileTypeInterface.h"
#include "Common/Catalog/Interfaces/CDBFolderInterface.h"
#include "Common/Catalog/Interfaces/CDBImportInterface.h"
#include "Common/Catalog/Interfaces/CDBKeywordInterface.h"
#include "Common/Catalog/Interfaces/CDBLookupListInterface.h"
#include "Common/Catalog/Interfaces/CDBMaintenanceInterface.h"
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Interfaces/CDBSyncDeviceInterface.h"
#include "Common/Catalog/Interfaces/CDBTestInterface.h"
#include "Common/Catalog/Interfaces/CDBThumbnailInterface.h"
#include "Common/Catalog/Requests/Operation.h"

struct CDatabaseRequestManager {

    // Assets
    static constexpr Operation<&CDBAssetInterface::GetAssetInfo> GetAssetInfo{};
    static constexpr Operation<&CDBAssetInterface::GetAssetListInfo> GetAssetListInfo{};
    static constexpr Operation<&CDBAssetInterface::LookUpAssets> LookUpAssets{};
    static constexpr Operation<&CDBAssetInterface::GetAssetInfoAllFields> GetAssetInfoAllFields{};
    static constexpr Operation<&CDBAssetInterface::GetAssetBasicInfo> GetAssetBasicInfo{};
    static constexpr Operation<&CDBAssetInterface::AddAsset> AddAsset{};
    static constexpr Operation<&CDBAssetInterface::EditAsset> EditAsset{};
    static constexpr Operation<&CDBAssetInterface::UpdateAssets> UpdateAssets{};
    static constexpr Operation<&CDBAssetInterface::DeleteAsset> DeleteAsset{};
    static constexpr Operation<&CDBAssetInterface::SetAssetFolder> SetAssetFolder{};
    static constexpr Operation<&CDBAssetInterface::MoveAsset> MoveAsset{};
    static constexpr Operation<&CDBAssetInterface::FindAssetsLike> FindAssetsLike{};
    static constexpr Operation<&CDBAssetInterface::CopyAsset> CopyAsset{};
    static constexpr Operation<&CDBAssetInterface::CompleteAsset> CompleteAsset{};
    static constexpr Operation<&CDBAssetInterface::ReplaceAsset> ReplaceAsset{};
    static constexpr Operation<&CDBAssetInterface::FireUpdateAssetsNotification> FireUpdateAssetsNotification{};
    static constexpr Operation<&CDBAssetInterface::GetScanInfo> GetScanInfo{};
    static constexpr Operation<&CDBAssetInterface::GetRatingStatusList> GetRatingStatusList{};
    static constexpr Operation<&CDBAssetInterface::UpdateFileAndImageTypes> UpdateFileAndImageTypes{};
    static constexpr Operation<&CDBAssetInterface::GetAssetFolderID> GetAssetFolderID{};
    static constexpr Operation<&CDBAssetInterface::GetOfflineEditList> GetOfflineEditList{};
    static constexpr Operation<&CDBAssetInterface::GetAssetIDsForEmbedPending> GetAssetIDsForEmbedPending{};

    // Questions
    static constexpr Operation<&CDBQueryInterface::GetAssetList> GetAssetList{};
    static constexpr Operation<&CDBQueryInterface::GetAssetListByFolder> GetAssetListByFolder{};
    static constexpr Operation<&CDBQueryInterface::GetAssetID> GetAssetID{};
    static constexpr Operation<&CDBQueryInterface::GetDateCount> GetDateCount{};
    static constexpr Operation<&CDBQueryInterface::GetDateRange> GetDateRange{};
    static constexpr Operation<&CDBQueryInterface::GetNextDate> GetNextDate{};
    static constexpr Operation<&CDBQueryInterface::GetPreviousDate> GetPreviousDate{};
    static constexpr Operation<&CDBQueryInterface::GetAssetsOnDate> GetAssetsOnDate{};
    static constexpr Operation<&CDBQueryInterface::GetAssetIDList> GetAssetIDList{};
    static constexpr Operation<&CDBQueryInterface::GetBrowseInfo> GetBrowseInfo{};
    static constexpr Operation<&CDBQueryInterface::FullTextSearch> FullTextSearch{};
    static constexpr Operation<&CDBQueryInterface::AreAssetsInCategories> AreAssetsInCategories{};
    static constexpr Operation<&CDBQueryInterface::AreAssetsInKeywords> AreAssetsInKeywords{};
    static constexpr Operation<&CDBQueryInterface::AreAssetsInPersons> AreAssetsInPersons{};
    static constexpr Operation<&CDBQueryInterface::GetTaggedAssets> GetTaggedAssets{};
    static constexpr Operation<&CDBQueryInterface::GetAutoCategoryItems> GetAutoCategoryItems{};
    static constexpr Operation<&CDBQueryInterface::GetMarkedAssets> GetMarkedAssets{};
    static constexpr Operation<&CDBQueryInterface::GetAssetCount> GetAssetCount{};
    static constexpr Operation<&CDBQueryInterface::GetImageCount> GetImageCount{};
    static constexpr Operation<&CDBQueryInterface::GetBasicFileStatistics> GetBasicFileStatistics{};
    static constexpr Operation<&CDBQueryInterface::GetQueuedAssets> GetQueuedAssets{};
    static constexpr Operation<&CDBQueryInterface::GetReScanVector> GetReScanVector{};
    static constexpr Operation<&CDBQueryInterface::GetPhotoDiscVersion> GetPhotoDiscVersion{};
    static constexpr Operation<&CDBQueryInterface::GetFolderListContainingAssetTypes>
        GetFolderListContainingAssetTypes{};

    // Fields
    static constexpr Operation<&CDBFieldSetInterface::GetFieldSetFieldList> GetFieldSetFieldList{};
    static constexpr Operation<&CDBFieldSetInterface::GetFieldSetFieldIDsOrderByClientID>
        GetFieldSetFieldIDsOrderByClientID{};
    static constexpr Operation<&CDBFieldSetInterface::GetFieldSetFieldInfo> GetFieldSetFieldInfo{};
    static constexpr Operation<&CDBFieldSetInterface::UpdateClientID> UpdateClientID{};
    // These two have the catalog for themselves meanwhile, unless the caller holds it already.
    static CatalogResult AddFieldSetFields(
        CAssetDatabase* database, std::vector<CDBFieldSetFieldRec>& fields, std::vector<CDBFieldPair>& pairs);
    static CatalogResult DeleteFieldSetFields(CAssetDatabase* database, const CDBIDVector& fieldIDs);

    // Thumbnails and days
    static constexpr Operation<&CDBThumbnailInterface::GetThumbDefnList> GetThumbDefnList{};
    static constexpr Operation<&CDBThumbnailInterface::GetThumbnailInfo> GetThumbnailInfo{};
    static constexpr Operation<&CDBThumbnailInterface::GetThumbnailInfoOfFile> GetThumbnailInfoOfFile{};
    static constexpr Operation<&CDBThumbnailInterface::AddThumbnail> AddThumbnail{};
    static constexpr Operation<&CDBThumbnailInterface::EditThumbnail> EditThumbnail{};
    static constexpr Operation<&CDBThumbnailInterface::DeleteThumbnail> DeleteThumbnail{};
    static constexpr Operation<&CDBThumbnailInterface::DoesThumbnailExist> DoesThumbnailExist{};
    static constexpr Operation<&CDBThumbnailInterface::GetTotalThumbnailSize> GetTotalThumbnailSize{};
    static constexpr Operation<&CDBThumbnailInterface::GetThumbnailBatch> GetThumbnailBatch{};
    static constexpr Operation<&CDBThumbnailInterface::SetThumbnailInfo> SetThumbnailInfo{};
    static constexpr Operation<&CDBThumbnailInterface::SetThumbnailBatch> SetThumbnailBatch{};
    static constexpr Operation<&CDBThumbnailInterface::DoAnyThumbnailsExistInFolder> DoAnyThumbnailsExistInFolder{};
    static constexpr Operation<&CDBThumbnailInterface::DeleteThumbnailsInFolder> DeleteThumbnailsInFolder{};
    static constexpr Operation<&CDBThumbnailInterface::GetThumbnailCount> GetThumbnailCount{};
    static constexpr Operation<&CDBThumbnailInterface::GetThumbnailSizes> GetThumbnailSizes{};
    static constexpr Operation<&CDBThumbnailInterface::GetFoldersContainingThumbnails> GetFoldersContainingThumbnails{};
    static constexpr Operation<&CDBThumbnailInterface::GetDateInfoList> GetDateInfoList{};
    static constexpr Operation<&CDBThumbnailInterface::GetDateInfoListByDate> GetDateInfoListByDate{};
    static constexpr Operation<&CDBThumbnailInterface::AddDateInfo> AddDateInfo{};
    static constexpr Operation<&CDBThumbnailInterface::EditDateInfo> EditDateInfo{};
    static constexpr Operation<&CDBThumbnailInterface::DeleteDateInfo> DeleteDateInfo{};
    static constexpr Operation<&CDBThumbnailInterface::UpdateDateInfoByDate> UpdateDateInfoByDate{};
    static constexpr Operation<&CDBThumbnailInterface::DeleteDateInfoByDate> DeleteDateInfoByDate{};
    static constexpr Operation<&CDBThumbnailInterface::GetDateInfoByID> GetDateInfoByID{};
    static constexpr Operation<&CDBThumbnailInterface::GetDateInfoByDate> GetDateInfoByDate{};
    static constexpr Operation<&CDBThumbnailInterface::UpdateDateInfoRecs> UpdateDateInfoRecs{};
    static constexpr Operation<&CDBThumbnailInterface::FillCalendarThumbnail> FillCalendarThumbnail{};

    // Folders
    static constexpr Operation<&CDBFolderInterface::GetFolderRootRec> GetFolderRootRec{};
    static constexpr Operation<&CDBFolderInterface::GetFolderRootList> GetFolderRootList{};
    static constexpr Operation<&CDBFolderInterface::GetFolderRootByRootPath> GetFolderRootByRootPath{};
    static constexpr Operation<&CDBFolderInterface::GetFolderRootByDiscID> GetFolderRootByDiscID{};
    static constexpr Operation<&CDBFolderInterface::GetFolderRootByPnPID> GetFolderRootByPnPID{};
    static constexpr Operation<&CDBFolderInterface::GetPhotoDiscFolderRoot> GetPhotoDiscFolderRoot{};
    static constexpr Operation<&CDBFolderInterface::AddFolderRoot> AddFolderRoot{};
    static constexpr Operation<&CDBFolderInterface::EditFolderRoot> EditFolderRoot{};
    static constexpr Operation<&CDBFolderInterface::DoesRootWithNameAndTypeExist> DoesRootWithNameAndTypeExist{};
    static constexpr Operation<&CDBFolderInterface::DeleteFolderRoot> DeleteFolderRoot{};
    static constexpr Operation<&CDBFolderInterface::GetLocalFolderRootRecs> GetLocalFolderRootRecs{};
    static constexpr Operation<&CDBFolderInterface::GetFolderIDForPath> GetFolderIDForPath{};
    static constexpr Operation<&CDBFolderInterface::GetFolderInfoForPath> GetFolderInfoForPath{};
    static constexpr Operation<&CDBFolderInterface::GetChildFolderInfo> GetChildFolderInfo{};
    static constexpr Operation<&CDBFolderInterface::GetFolderInfo> GetFolderInfo{};
    static constexpr Operation<&CDBFolderInterface::GetFolderPath> GetFolderPath{};
    static constexpr Operation<&CDBFolderInterface::AddFolder> AddFolder{};
    static constexpr Operation<&CDBFolderInterface::EditFolder> EditFolder{};
    static constexpr Operation<&CDBFolderInterface::DeleteFolder> DeleteFolder{};
    static constexpr Operation<&CDBFolderInterface::GetFolderTree> GetFolderTree{};
    static constexpr Operation<&CDBFolderInterface::MoveFolderTree> MoveFolderTree{};
    static constexpr Operation<&CDBFolderInterface::GetChildFolderID> GetChildFolderID{};
    static constexpr Operation<&CDBFolderInterface::SetFolderExclusionState> SetFolderExclusionState{};
    static constexpr Operation<&CDBFolderInterface::GetChildList> GetChildList{};
    static constexpr Operation<&CDBFolderInterface::GetExclusionPaths> GetExclusionPaths{};
    static constexpr Operation<&CDBFolderInterface::RebindFolder> RebindFolder{};
    static constexpr Operation<&CDBFolderInterface::GetContainingFolderIDs> GetContainingFolderIDs{};
    static constexpr Operation<&CDBFolderInterface::GetParentsFolderIDslist> GetParentsFolderIDslist{};

    // File types
    static constexpr Operation<&CDBFileTypeInterface::GetFileTypeList> GetFileTypeList{};
    static constexpr Operation<&CDBFileTypeInterface::AddFileType> AddFileType{};
    static constexpr Operation<&CDBFileTypeInterface::EditFileType> EditFileType{};
    static constexpr Operation<&CDBFileTypeInterface::DeleteFileType> DeleteFileType{};
    static constexpr Operation<&CDBFileTypeInterface::GetAssetTypeList> GetAssetTypeList{};
    static constexpr Operation<&CDBFileTypeInterface::AddAssetType> AddAssetType{};
    static constexpr Operation<&CDBFileTypeInterface::EditAssetType> EditAssetType{};
    static constexpr Operation<&CDBFileTypeInterface::DeleteAssetType> DeleteAssetType{};
    static constexpr Operation<&CDBFileTypeInterface::AddFileTypeToAssetType> AddFileTypeToAssetType{};
    static constexpr Operation<&CDBFileTypeInterface::RemoveFileTypeFromAssetType> RemoveFileTypeFromAssetType{};
    static constexpr Operation<&CDBFileTypeInterface::GetFileTypeListForAssetType> GetFileTypeListForAssetType{};

    // Categories
    static constexpr Operation<&CDBCategoryInterface::GetCategoryRootInfo> GetCategoryRootInfo{};
    static constexpr Operation<&CDBCategoryInterface::GetCategoryRootList> GetCategoryRootList{};
    static constexpr Operation<&CDBCategoryInterface::AddCategoryRoot> AddCategoryRoot{};
    static constexpr Operation<&CDBCategoryInterface::DeleteAllCatRoots> DeleteAllCatRoots{};
    static constexpr Operation<&CDBCategoryInterface::DeleteAllCategories> DeleteAllCategories{};
    static constexpr Operation<&CDBCategoryInterface::EditCategoryRoot> EditCategoryRoot{};
    static constexpr Operation<&CDBCategoryInterface::DeleteCategoryRoot> DeleteCategoryRoot{};
    static constexpr Operation<&CDBCategoryInterface::GetCategoryIDByRootID> GetCategoryIDByRootID{};
    static constexpr Operation<&CDBCategoryInterface::GetCategoryInfo> GetCategoryInfo{};
    static constexpr Operation<&CDBCategoryInterface::AddCategory> AddCategory{};
    static constexpr Operation<&CDBCategoryInterface::EditCategory> EditCategory{};
    static constexpr Operation<&CDBCategoryInterface::DeleteCategory> DeleteCategory{};
    static constexpr Operation<&CDBCategoryInterface::GetCategoryTree> GetCategoryTree{};
    static constexpr Operation<&CDBCategoryInterface::MoveCategoryTree> MoveCategoryTree{};
    static constexpr Operation<&CDBCategoryInterface::AddAssetsToCategory> AddAssetsToCategory{};
    static constexpr Operation<&CDBCategoryInterface::RemoveAssetsFromCategory> RemoveAssetsFromCategory{};
    static constexpr Operation<&CDBCategoryInterface::GetSortOrder> GetSortOrder{};
    static constexpr Operation<&CDBCategoryInterface::SetSortOrder> SetSortOrder{};
    static constexpr Operation<&CDBCategoryInterface::GetCategoryStatusList> GetCategoryStatusList{};
    static constexpr Operation<&CDBCategoryInterface::CopyCategoryTree> CopyCategoryTree{};
    static constexpr Operation<&CDBCategoryInterface::MergeCategories> MergeCategories{};
    static constexpr Operation<&CDBCategoryInterface::IsAssetCategorized> IsAssetCategorized{};
    static constexpr Operation<&CDBCategoryInterface::UncategorizeAssets> UncategorizeAssets{};
    static constexpr Operation<&CDBCategoryInterface::GetCategoryAssetJoinList> GetCategoryAssetJoinList{};
    static constexpr Operation<&CDBCategoryInterface::VerifyCategoryIDs> VerifyCategoryIDs{};

    // Collections
    static constexpr Operation<&CDBCollectionInterface::GetCollectionRootList> GetCollectionRootList{};
    static constexpr Operation<&CDBCollectionInterface::AddCollectionRoot> AddCollectionRoot{};
    static constexpr Operation<&CDBCollectionInterface::EditCollectionRoot> EditCollectionRoot{};
    static constexpr Operation<&CDBCollectionInterface::DeleteCollectionRoot> DeleteCollectionRoot{};
    static constexpr Operation<&CDBCollectionInterface::GetCollectionIDByRootID> GetCollectionIDByRootID{};
    static constexpr Operation<&CDBCollectionInterface::GetCollectionInfo> GetCollectionInfo{};
    static constexpr Operation<&CDBCollectionInterface::AddCollection> AddCollection{};
    static constexpr Operation<&CDBCollectionInterface::EditCollection> EditCollection{};
    static constexpr Operation<&CDBCollectionInterface::DeleteCollection> DeleteCollection{};
    static constexpr Operation<&CDBCollectionInterface::GetCollectionTree> GetCollectionTree{};
    static constexpr Operation<&CDBCollectionInterface::MoveCollectionTree> MoveCollectionTree{};
    static constexpr Operation<&CDBCollectionInterface::AddAssetsToCollection> AddAssetsToCollection{};
    static constexpr Operation<&CDBCollectionInterface::RemoveAssetsFromCollection> RemoveAssetsFromCollection{};
    static constexpr Operation<&CDBCollectionInterface::GetCollectionSortOrder> GetCollectionSortOrder{};
    static constexpr Operation<&CDBCollectionInterface::SetCollectionSortOrder> SetCollectionSortOrder{};
    static constexpr Operation<&CDBCollectionInterface::GetCollectionStatusList> GetCollectionStatusList{};
    static constexpr Operation<&CDBCollectionInterface::CopyCollectionTree> CopyCollectionTree{};
    static constexpr Operation<&CDBCollectionInterface::MergeCollections> MergeCollections{};
    static constexpr Operation<&CDBCollectionInterface::IsAssetCollectionized> IsAssetCollectionized{};
    static constexpr Operation<&CDBCollectionInterface::UncollectionizeAssets> UncollectionizeAssets{};
    static constexpr Operation<&CDBCollectionInterface::GetCollectionAssetJoinList> GetCollectionAssetJoinList{};
    static constexpr Operation<&CDBCollectionInterface::GetCollectionQueryList> GetCollectionQueryList{};
    static constexpr Operation<&CDBCollectionInterface::GetCollectionQueryInfo> GetCollectionQueryInfo{};
    static constexpr Operation<&CDBCollectionInterface::AddCollectionQuery> AddCollectionQuery{};
    static constexpr Operation<&CDBCollectionInterface::RemoveCollectionQueries> RemoveCollectionQueries{};
    static constexpr Operation<&CDBCollectionInterface::ReplaceCollectionQueries> ReplaceCollectionQueries{};

    // Keywords
    static constexpr Operation<&CDBKeywordInterface::GetKeywordRootRecList> GetKeywordRootRecList{};
    static constexpr Operation<&CDBKeywordInterface::GetKeywordInfo> GetKeywordInfo{};
    static constexpr Operation<&CDBKeywordInterface::AddKeyword> AddKeyword{};
    static constexpr Operation<&CDBKeywordInterface::EditKeyword> EditKeyword{};
    static constexpr Operation<&CDBKeywordInterface::DeleteKeyword> DeleteKeyword{};
    static constexpr Operation<&CDBKeywordInterface::GetKeywordTree> GetKeywordTree{};
    static constexpr Operation<&CDBKeywordInterface::MoveKeywordTree> MoveKeywordTree{};
    static constexpr Operation<&CDBKeywordInterface::CopyKeywordTree> CopyKeywordTree{};
    static constexpr Operation<&CDBKeywordInterface::MergeKeywords> MergeKeywords{};
    static constexpr Operation<&CDBKeywordInterface::AddAssetsToKeywords> AddAssetsToKeywords{};
    static constexpr Operation<&CDBKeywordInterface::RemoveAssetsFromKeyword> RemoveAssetsFromKeyword{};
    static constexpr Operation<&CDBKeywordInterface::RemoveAssetsKeywords> RemoveAssetsKeywords{};
    static constexpr Operation<&CDBKeywordInterface::GetKeywordStatusList> GetKeywordStatusList{};
    static constexpr Operation<&CDBKeywordInterface::VerifyKeywordIDs> VerifyKeywordIDs{};

    // Faces
    static constexpr Operation<&CDBFaceRecognitionInterface::AddFaces> AddFaces{};
    static constexpr Operation<&CDBFaceRecognitionInterface::AddDetectedFaces> AddDetectedFaces{};
    static constexpr Operation<&CDBFaceRecognitionInterface::ReplaceFacesForAsset> ReplaceFacesForAsset{};
    static constexpr Operation<&CDBFaceRecognitionInterface::DeleteFace> DeleteFace{};
    static constexpr Operation<&CDBFaceRecognitionInterface::UpdateFaceDisplayBoundingBox>
        UpdateFaceDisplayBoundingBox{};
    static constexpr Operation<&CDBFaceRecognitionInterface::UpdateFaceBoxes> UpdateFaceBoxes{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetAssetFaceList> GetAssetFaceList{};
    static constexpr Operation<&CDBFaceRecognitionInterface::SetFaceThumbnailInfos> SetFaceThumbnailInfos{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetFaceThumbnail> GetFaceThumbnail{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetFacesWithoutThumbnailsAssetList>
        GetFacesWithoutThumbnailsAssetList{};
    static constexpr Operation<&CDBFaceRecognitionInterface::AddFaceDescriptor> AddFaceDescriptor{};
    static constexpr Operation<&CDBFaceRecognitionInterface::DeleteFaceDescriptor> DeleteFaceDescriptor{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetDescriptorInfo> GetDescriptorInfo{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetFaceDescriptorList> GetFaceDescriptorList{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetAllDescriptorIDs> GetAllDescriptorIDs{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetAssetFaceIDPairsByDescriptorID>
        GetAssetFaceIDPairsByDescriptorID{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetAssetIDsByDescriptorID> GetAssetIDsByDescriptorID{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetAssetIDsByFaceIDs> GetAssetIDsByFaceIDs{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetAssetIDsForFaceDescriptorIDs>
        GetAssetIDsForFaceDescriptorIDs{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetValidAssetIDsForFaceIDs> GetValidAssetIDsForFaceIDs{};
    static constexpr Operation<&CDBFaceRecognitionInterface::DoesFolderContainFaces> DoesFolderContainFaces{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetFolderListContainingFaces>
        GetFolderListContainingFaces{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetUnnamedFaceDescriptors> GetUnnamedFaceDescriptors{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetUnnamedManualFaces> GetUnnamedManualFaces{};

    // Persons, and who is on a face
    static constexpr Operation<&CDBFaceRecognitionInterface::AddPerson> AddPerson{};
    static constexpr Operation<&CDBFaceRecognitionInterface::EditPerson> EditPerson{};
    static constexpr Operation<&CDBFaceRecognitionInterface::DeletePerson> DeletePerson{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetPersonIDByName> GetPersonIDByName{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetPersonList> GetPersonList{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetPersonThumbnailInfo> GetPersonThumbnailInfo{};
    static constexpr Operation<&CDBFaceRecognitionInterface::DoesPersonThumbnailExist> DoesPersonThumbnailExist{};
    static constexpr Operation<&CDBFaceRecognitionInterface::SetPersonThumbnailInfo> SetPersonThumbnailInfo{};
    static constexpr Operation<&CDBFaceRecognitionInterface::AssignPersonToFace> AssignPersonToFace{};
    static constexpr Operation<&CDBFaceRecognitionInterface::AssignPersonToManualFace> AssignPersonToManualFace{};
    static constexpr Operation<&CDBFaceRecognitionInterface::AssignPersonToFaces> AssignPersonToFaces{};
    static constexpr Operation<&CDBFaceRecognitionInterface::RenameAFace> RenameAFace{};
    static constexpr Operation<&CDBFaceRecognitionInterface::RenameAManualFace> RenameAManualFace{};
    static constexpr Operation<&CDBFaceRecognitionInterface::SetIsAutoState> SetIsAutoState{};
    static constexpr Operation<&CDBFaceRecognitionInterface::ReassignDescriptorsFromPersonToPerson>
        ReassignDescriptorsFromPersonToPerson{};
    static constexpr Operation<&CDBFaceRecognitionInterface::ReassignManualFacesFromPersonToPerson>
        ReassignManualFacesFromPersonToPerson{};
    static constexpr Operation<&CDBFaceRecognitionInterface::UnassignPersonFromFace> UnassignPersonFromFace{};
    static constexpr Operation<&CDBFaceRecognitionInterface::UnassignPersonFromFaces> UnassignPersonFromFaces{};
    static constexpr Operation<&CDBFaceRecognitionInterface::UnassignPersonFromFaceIfAutoAssigned>
        UnassignPersonFromFaceIfAutoAssigned{};
    static constexpr Operation<&CDBFaceRecognitionInterface::UnassignAllAutoAssignedNames>
        UnassignAllAutoAssignedNames{};
    static constexpr Operation<&CDBFaceRecognitionInterface::UnassignPersonFromManualFace>
        UnassignPersonFromManualFace{};
    static constexpr Operation<&CDBFaceRecognitionInterface::UnassignPersonFromManualFaces>
        UnassignPersonFromManualFaces{};
    static constexpr Operation<&CDBFaceRecognitionInterface::FindPersonByDescriptorID> FindPersonByDescriptorID{};
    static constexpr Operation<&CDBFaceRecognitionInterface::FindPersonByManualFaceID> FindPersonByManualFaceID{};
    static constexpr Operation<&CDBFaceRecognitionInterface::FindPersonNameByDescriptorID>
        FindPersonNameByDescriptorID{};
    static constexpr Operation<&CDBFaceRecognitionInterface::FindPersonNameByManualFaceID>
        FindPersonNameByManualFaceID{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetPersonDescriptorList> GetPersonDescriptorList{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetRecognizedPersonRec> GetRecognizedPersonRec{};
    static constexpr Operation<&CDBFaceRecognitionInterface::GetAllRecognizedPersonRecords>
        GetAllRecognizedPersonRecords{};
    static constexpr Operation<&CDBFaceRecognitionQueryInterface::GetPersonFaceAssetList> GetPersonFaceAssetList{};
    static constexpr Operation<&CDBFaceRecognitionQueryInterface::GetPersonFaceCount> GetPersonFaceCount{};
    static constexpr Operation<&CDBFaceRecognitionQueryInterface::GetPersonIDList> GetPersonIDList{};
    static constexpr Operation<&CDBFaceRecognitionQueryInterface::GetAllFolderPersonFaceAssetList>
        GetAllFolderPersonFaceAssetList{};
    static CatalogResult FaceDetectionRemoveAll(CAssetDatabase* database); // has the catalog for itself meanwhile
    using WhichFaces = CDBFaceRecognitionQueryInterface::PersonFaces;
    // In pieces while the search goes on, like StreamAssetList.
    static CatalogResult StreamPersonFaceAssetList(CAssetDatabase* database, const WhichFaces& which,
        const std::function<bool(std::vector<CDBFaceAssetRec>&)>& take);
    static CatalogResult StreamPersonIDList(
        CAssetDatabase* database, const WhichFaces& which, const std::function<bool(std::vector<PersonID>&)>& take);
    static CatalogResult StreamAllFolderPersonFaceAssetList(
        CAssetDatabase* database, const WhichFaces& which, const std::function<bool(CDBFolderPersonFaces&)>& take);

    // Keys that assign categories and keywords
    static constexpr Operation<&CDBAcceleratorInterface::GetAcceleratorsByTableTypeID> GetAcceleratorsByTableTypeID{};
    static constexpr Operation<&CDBAcceleratorInterface::UpdateAcceleratorsByTableTypeID>
        UpdateAcceleratorsByTableTypeID{};

    // What was imported, and from where
    static constexpr Operation<&CDBImportInterface::GetImportRootList> GetImportRootList{};
    static constexpr Operation<&CDBImportInterface::AddImportRoot> AddImportRoot{};
    static constexpr Operation<&CDBImportInterface::GetImportRecordListFromRootID> GetImportRecordListFromRootID{};
    static constexpr Operation<&CDBImportInterface::AddImportRec> AddImportRec{};
    static constexpr Operation<&CDBImportInterface::DeleteImportRecs> DeleteImportRecs{};
    static constexpr Operation<&CDBImportInterface::InitImportOnlyNewState> InitImportOnlyNewState{};

    // Folders and devices that are kept in step with others
    static constexpr Operation<&CDBSyncDeviceInterface::GetSyncDeviceList> GetSyncDeviceList{};
    static constexpr Operation<&CDBSyncDeviceInterface::AddSyncDevice> AddSyncDevice{};
    static constexpr Operation<&CDBSyncDeviceInterface::EditSyncDevice> EditSyncDevice{};
    static constexpr Operation<&CDBSyncDeviceInterface::DeleteSyncDevice> DeleteSyncDevice{};
    static constexpr Operation<&CDBSyncDeviceInterface::GetJoinSyncDeviceAssetListBySyncDevice>
        GetJoinSyncDeviceAssetListBySyncDevice{};
    static constexpr Operation<&CDBSyncDeviceInterface::GetJoinSyncDeviceAssetInfo> GetJoinSyncDeviceAssetInfo{};
    static constexpr Operation<&CDBSyncDeviceInterface::AddJoinSyncDeviceAsset> AddJoinSyncDeviceAsset{};
    static constexpr Operation<&CDBSyncDeviceInterface::EditJoinSyncDeviceAsset> EditJoinSyncDeviceAsset{};
    static constexpr Operation<&CDBSyncDeviceInterface::DeleteJoinSyncDeviceAsset> DeleteJoinSyncDeviceAsset{};
    static constexpr Operation<&CDBSyncDeviceInterface::DeleteJoinRecsMarkedForDeletion>
        DeleteJoinRecsMarkedForDeletion{};

    // What was done with assets
    static constexpr Operation<&CDBActivityInterface::GetActivityList> GetActivityList{};
    static constexpr Operation<&CDBActivityInterface::AddActivity> AddActivity{};
    static constexpr Operation<&CDBActivityInterface::EditActivity> EditActivity{};
    static constexpr Operation<&CDBActivityInterface::DeleteActivity> DeleteActivity{};
    static constexpr Operation<&CDBActivityInterface::GetJoinActivityAssetList> GetJoinActivityAssetList{};
    static constexpr Operation<&CDBActivityInterface::GetJoinActivityAssetInfo> GetJoinActivityAssetInfo{};
    static constexpr Operation<&CDBActivityInterface::GetJoinActivityAssetCount> GetJoinActivityAssetCount{};
    static constexpr Operation<&CDBActivityInterface::AddJoinActivityAsset> AddJoinActivityAsset{};
    static constexpr Operation<&CDBActivityInterface::EditJoinActivityAsset> EditJoinActivityAsset{};
    static constexpr Operation<&CDBActivityInterface::DeleteJoinActivityAsset> DeleteJoinActivityAsset{};
    static constexpr Operation<&CDBActivityInterface::GetActivityDateCount> GetActivityDateCount{};

    // Made-up contents, for trying the program with much
    static constexpr Operation<&CDBTestInterface::Test_AddDBRecords> Test_AddDBRecords{};

    // Lists of values
    static constexpr Operation<&CDBLookupListInterface::GetLookupListList> GetLookupListList{};
    static constexpr Operation<&CDBLookupListInterface::AddLookupList> AddLookupList{};
    static constexpr Operation<&CDBLookupListInterface::EditLookupList> EditLookupList{};
    static constexpr Operation<&CDBLookupListInterface::DeleteLookupList> DeleteLookupList{};
    static constexpr Operation<&CDBLookupListInterface::GetLookupListItemList> GetLookupListItemList{};
    static constexpr Operation<&CDBLookupListInterface::GetLookupListItemInfo> GetLookupListItemInfo{};
    static constexpr Operation<&CDBLookupListInterface::AddLookupListItem> AddLookupListItem{};
    static constexpr Operation<&CDBLookupListInterface::EditLookupListItem> EditLookupListItem{};
    static constexpr Operation<&CDBLookupListInterface::DeleteLookupListItem> DeleteLookupListItem{};
    static constexpr Operation<&CDBLookupListInterface::CheckLookupListItemIsFree> CheckLookupListItemIsFree{};

    // Upkeep and backups. What has a `Report` has the catalog for itself meanwhile, unless the caller holds it already.
    static constexpr Operation<&CDBMaintenanceInterface::AddFolderRoot> AddFolderRootOfPath{};
    static constexpr Operation<&CDBMaintenanceInterface::RebindSpecialFolder> RebindSpecialFolder{};
    static constexpr Operation<&CDBMaintenanceInterface::RebindFolderTo> RebindFolderTo{};
    static constexpr Operation<&CDBMaintenanceInterface::RebindFolderRoot> RebindFolderRoot{};
    static constexpr Operation<&CDBMaintenanceInterface::ResetRipInfo> ResetRipInfo{};
    static constexpr Operation<&CDBMaintenanceInterface::GetChangeCount> GetChangeCount{};
    static constexpr Operation<&CDBMaintenanceInterface::GetBackupList> GetBackupList{};
    static constexpr Operation<&CDBMaintenanceInterface::GetBackupSize> GetBackupSize{};
    static constexpr Operation<&CDBMaintenanceInterface::AddBackupUnit> AddBackupUnit{};
    static constexpr Operation<&CDBMaintenanceInterface::RemoveBackupUnit> RemoveBackupUnit{};
    static constexpr Operation<&CDBMaintenanceInterface::GetBackupAssets> GetBackupAssets{};
    static constexpr Operation<&CDBMaintenanceInterface::AddBackupAssetInfo> AddBackupAssetInfo{};
    static constexpr Operation<&CDBMaintenanceInterface::GetRestoreAssets> GetRestoreAssets{};
    static CatalogResult RemoveFolderContents(CAssetDatabase* database, const CDBIDVector& folderItemIDs);
    static CatalogResult RemoveOrphans(
        CAssetDatabase* database, const CDBIDVector& folderItemIDs, const CDBIDVector& assetIDs);
    static CatalogResult BackupCatalog(CAssetDatabase* database, int32_t flags, const QString& temporaryFolder,
        const CDBMaintenanceInterface::TakeFiles& take);
    // Gets what is being done and how far it is, on the calling thread; false cancels.
    using Report = std::function<bool(const QString& text, int percent)>;
    static CatalogResult OptimizeDB(
        CAssetDatabase* database, uint32_t flags, const Report& report = {}); // OptimizeFlag
    static CatalogResult OptimizeWordTable(CAssetDatabase* database, const Report& report = {});
    static CatalogResult ExportCatalog(CAssetDatabase* database, const CatalogExport& what, const Report& report = {});
    static CatalogResult ImportCatalog(CAssetDatabase* database, const CatalogImport& what, const Report& report = {});
    static CatalogResult StreamOrphanAssetCheckRecs(CAssetDatabase* database, const CDBIDVector& rootIDs,
        const std::function<bool(std::vector<CDBOrphanAssetCheckRec>&)>& take);

    // The catalog itself. A held connection makes all requests of this database object run on it; close it with the
    // same.
    static CatalogResult CreateCatalog(CAssetDatabase* database); // CatalogAlreadyThere when there is one
    static CatalogResult DeleteCatalog(CAssetDatabase* database); // only while it is held exclusively
    static CatalogResult OpenExclusiveConnection(CAssetDatabase* database);
    static CatalogResult OpenOptimizedConnection(CAssetDatabase* database, uint32_t groups); // of OptimizationGroup
    static CatalogResult CloseExclusiveConnection(CAssetDatabase* database);
    static CatalogResult CloseOptimizedConnection(CAssetDatabase* database);
    static CatalogResult ProbeConnection(CAssetDatabase* database); // opens the catalog, when it isn't open yet
    static CatalogResult CloseCatalog(CAssetDatabase* database);

    // A search whose result comes in pieces while it goes on. The callback runs on the calling thread, may make
    // requests of its own, and stops the search by answering false (Cancelled).
    using Piece = CollectionClass<CDBAssetRec>;
    using TakePiece = std::function<bool(Piece&)>;
    static CatalogResult StreamAssetList(
        CAssetDatabase* database, const CDBSearchCriteria& criteria, const TakePiece& take);
    static CatalogResult StreamFullTextSearch(
        CAssetDatabase* database, const CDBQueryInterface::WordQuery& query, const TakePiece& take);

    // The same without waiting: both callbacks come on a thread of the service.
    using Done = std::function<void(CatalogResult)>;
    static void AsyncGetAssetList(CAsyncDatabaseRequestManager& service, CAssetDatabase database,
        CDBSearchCriteria criteria, TakePiece take, Done done);
    static void AsyncFullTextSearch(CAsyncDatabaseRequestManager& service, CAssetDatabase database,
        CDBQueryInterface::WordQuery query, TakePiece take, Done done);
    static void AsyncOptimizeDB(
        CAsyncDatabaseRequestManager& service, CAssetDatabase database, uint32_t flags, Report report, Done done);
    static void AsyncOptimizeWordTable(
        CAsyncDatabaseRequestManager& service, CAssetDatabase database, Report report, Done done);
};
