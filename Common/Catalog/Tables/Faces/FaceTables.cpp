#include "Common/Catalog/Tables/Faces/FaceTables.h"

#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"

using enum CatalogResult;
using Face = CDBFaceRec;
using Descriptor = CDBFaceDescriptorRec;

namespace {

template<auto Box, auto Part>
constexpr RecordColumn<Face> BoxColumn(const char* name)
{
    return {name, [](xbase::Field4& field, Face& face) { ReadField(field, face.*Box.*Part); },
        [](xbase::Field4& field, const Face& face) { WriteField(field, face.*Box.*Part); }, true};
}

} // namespace

CDBFaceTable::CDBFaceTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "Face",
            .idField = "FACE_ID",
            .fields = {{"ASSET_ID", 'B'}, {"PAGE_NUM", 'I'}, {"ABB_X", 'B'}, {"ABB_Y", 'B'}, {"ABB_W", 'B'},
                {"ABB_H", 'B'}, {"ALG_ROT_A", 'B'}, {"DBB_X", 'B'}, {"DBB_Y", 'B'}, {"DBB_W", 'B'}, {"DBB_H", 'B'},
                {"DIS_ROT_A", 'B'}, {"ISMANUAL", 'I'}, {"DESC_ID", 'B'}},
            .tags = {{"ASS_ID_TAG", "ASSET_ID", NotDeleted}, {"DESC_TAG", "DESC_ID", NotDeleted}}},
        {Column<Face, &Face::ASSET_ID>("ASSET_ID"), Column<Face, &Face::PAGE_NUM>("PAGE_NUM"),
            BoxColumn<&Face::alignment, &CDBFaceBox::x>("ABB_X"), BoxColumn<&Face::alignment, &CDBFaceBox::y>("ABB_Y"),
            BoxColumn<&Face::alignment, &CDBFaceBox::width>("ABB_W"),
            BoxColumn<&Face::alignment, &CDBFaceBox::height>("ABB_H"),
            BoxColumn<&Face::alignment, &CDBFaceBox::angle>("ALG_ROT_A"),
            BoxColumn<&Face::display, &CDBFaceBox::x>("DBB_X"), BoxColumn<&Face::display, &CDBFaceBox::y>("DBB_Y"),
            BoxColumn<&Face::display, &CDBFaceBox::width>("DBB_W"),
            BoxColumn<&Face::display, &CDBFaceBox::height>("DBB_H"),
            BoxColumn<&Face::display, &CDBFaceBox::angle>("DIS_ROT_A"), Column<Face, &Face::ISMANUAL>("ISMANUAL"),
            Column<Face, &Face::DESC_ID>("DESC_ID")})
{
}

CatalogResult CDBFaceTable::AddRecord(CDBFaceRec& face)
{
    CATALOG_TRY(Tables().Get<CDBAssetTable>().CheckIDExists(face.ASSET_ID));
    return CDBRecordTable::AddRecord(face);
}

CatalogResult CDBFaceTable::UpdateDisplayBoundingBox(DB_FaceTable_FaceID faceID, const CDBFaceBox& box)
{
    CATALOG_TRY(SeekID(faceID.value));
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockRow());
    Set("DBB_X", box.x);
    Set("DBB_Y", box.y);
    Set("DBB_W", box.width);
    Set("DBB_H", box.height);
    return WriteRow();
}

CatalogResult CDBFaceTable::DeleteFace(DB_FaceTable_FaceID faceID, Deleted& deleted)
{
    deleted = {};
    CATALOG_TRY(SeekID(faceID.value));
    deleted.descriptorID = Get<int64_t>("DESC_ID");
    deleted.wasManual = Get<bool>("ISMANUAL");
    CATALOG_TRY(DeleteRecordByID(faceID.value));
    deleted.descriptorIsUnused = deleted.descriptorID > 0 && !IsDescriptorUsed(deleted.descriptorID);
    return Success;
}

CatalogResult CDBFaceTable::DeleteFacesOfAsset(int64_t assetID)
{
    std::vector<CDBFaceRec> faces;
    CATALOG_TRY(GetFacesOfAsset(assetID, faces));
    for (const CDBFaceRec& face : faces) {
        if (face.ISMANUAL) {
            CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBManualFacePersonTable>().DeleteByFaceID(face.FACE_ID)));
        }
        CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBFaceThumbTable>().DeleteImages(face.FACE_ID.value)));
    }
    return DeleteRows("ASS_ID_TAG", assetID);
}

CatalogResult CDBFaceTable::DeleteFacesOfAssetWithDescriptors(int64_t assetID)
{
    std::vector<CDBFaceRec> faces;
    CATALOG_TRY(GetFacesOfAsset(assetID, faces));
    for (const CDBFaceRec& face : faces) {
        CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBManualFacePersonTable>().DeleteByFaceID(face.FACE_ID)));
        Deleted deleted;
        CATALOG_TRY(DeleteFace(face.FACE_ID, deleted));
        if (!deleted.descriptorIsUnused)
            continue;
        CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBRecognizedPersonTable>().DeleteByDescriptorID(face.DESC_ID)));
        CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBFaceDescriptorTable>().DeleteRecordByID(face.DESC_ID)));
    }
    return faces.empty() ? NotFound : Success;
}

CatalogResult CDBFaceTable::IsManualFace(DB_FaceTable_FaceID faceID, bool& manual)
{
    CATALOG_TRY(SeekID(faceID.value));
    manual = Get<bool>("ISMANUAL");
    return Success;
}

CatalogResult CDBFaceTable::GetAssetIDsForDescriptorIDs(const CDBIDVector& descriptorIDs, xbase::IdSet& assetIDs)
{
    for (const int64_t descriptorID : descriptorIDs)
        CATALOG_TRY(VisitRows("DESC_TAG", descriptorID, [&] { assetIDs.add(Get<int64_t>("ASSET_ID")); }));
    assetIDs.settle();
    return Success;
}

CatalogResult CDBFaceTable::GetValidAssetIDsForFaceIDs(const CDBIDVector& faceIDs, xbase::IdSet& assetIDs)
{
    for (const int64_t faceID : faceIDs)
        CATALOG_TRY(VisitRows("ID_ND_TAG", faceID, [&] { assetIDs.add(Get<int64_t>("ASSET_ID")); }));
    assetIDs.settle();
    return Success;
}

CatalogResult CDBFaceTable::CollectDescriptorsAndManualFaces(
    const CDBIDVector& assetIDs, CDBIDSet& manualFaceIDs, CDBIDSet& descriptorIDs)
{
    for (const int64_t assetID : assetIDs) {
        CATALOG_TRY(VisitRows("ASS_ID_TAG", assetID, [&] {
            if (const auto descriptorID = Get<int64_t>("DESC_ID"); descriptorID > 0)
                descriptorIDs.insert(descriptorID);
            else
                manualFaceIDs.insert(CurrentID());
        }));
    }
    return Success;
}

CatalogResult CDBFaceTable::GetFaces(const char* tag, int64_t key, std::vector<CDBFaceRec>& faces)
{
    return VisitRows(tag, key, [&] { ReadRecord(faces.emplace_back()); });
}

CatalogResult CDBFaceTable::GetFacesOfAsset(int64_t assetID, std::vector<CDBFaceRec>& faces)
{
    return GetFaces("ASS_ID_TAG", assetID, faces);
}

CatalogResult CDBFaceTable::GetFacesOfDescriptor(int64_t descriptorID, std::vector<CDBFaceRec>& faces)
{
    return GetFaces("DESC_TAG", descriptorID, faces);
}

CatalogResult CDBFaceTable::VisitFaces(const std::function<void(const CDBFaceRec&)>& visit)
{
    return VisitAll("ID_ND_TAG", [&] {
        CDBFaceRec face;
        ReadRecord(face);
        visit(face);
    });
}

CatalogResult CDBFaceTable::VisitAssets(const std::function<bool(int64_t)>& visit)
{
    int64_t last = 0;
    const CatalogResult result = VisitAll("ASS_ID_TAG", [&] {
        const auto assetID = Get<int64_t>("ASSET_ID");
        return assetID == last || visit(last = assetID) ? Success : Cancelled;
    });
    return result == Cancelled ? Success : result;
}

CatalogResult CDBFaceTable::GetAssetIDOfFace(DB_FaceTable_FaceID faceID, int64_t& assetID)
{
    assetID = 0;
    CATALOG_TRY(SeekID(faceID.value));
    assetID = Get<int64_t>("ASSET_ID");
    return Success;
}

CatalogResult CDBFaceTable::FindPersonOfFace(DB_FaceTable_FaceID faceID, DB_PersonTable_PersonID& personID)
{
    personID = {};
    CATALOG_TRY(SeekID(faceID.value));
    if (Get<bool>("ISMANUAL"))
        return Tables().Get<CDBManualFacePersonTable>().FindPersonByFaceID(faceID, personID);
    CDBRecognizedPersonRec person;
    const CatalogResult found
        = Tables().Get<CDBRecognizedPersonTable>().GetRecordByDescriptorID(Get<int64_t>("DESC_ID"), person);
    if (found == NotFound)
        return Success;
    CATALOG_TRY(found);
    if (person.ISAUTO != FaceAssignment::Suggested && person.ISAUTO != FaceAssignment::Denied)
        personID = person.PERSON_ID;
    return Success;
}

CatalogResult CDBFaceTable::GetAssetsWithoutFaceThumbnails(CDBIDVector& assetIDs)
{
    auto& thumbnails = Tables().Get<CDBFaceThumbTable>();
    int64_t last = 0;
    return VisitAll("ASS_ID_TAG", [&] {
        const auto assetID = Get<int64_t>("ASSET_ID");
        if (assetID != last && !thumbnails.HasImage(CurrentID()))
            assetIDs.Add(last = assetID);
    });
}

CDBFaceDescriptorTable::CDBFaceDescriptorTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "FaceDescriptor",
            .idField = "DESC_ID",
            .fields = {{"DESCRIPTOR", 'X'}, {"SIZE", 'I'}, {"HASH_VALUE", 'B'}},
            .tags = {{"HASH_V_TAG", "HASH_VALUE", NotDeleted}}},
        {Column<Descriptor, &Descriptor::DESCRIPTOR>("DESCRIPTOR"),
            Column<Descriptor, &Descriptor::HASH_VALUE>("HASH_VALUE"),
            // Says how much of the memo counts
            {"SIZE", [](xbase::Field4& field, Descriptor& face) { face.DESCRIPTOR.truncate(field.asInt()); },
                [](xbase::Field4& field, const Descriptor& face) { field.assignLong(face.DESCRIPTOR.size()); }, true}})
{
}
