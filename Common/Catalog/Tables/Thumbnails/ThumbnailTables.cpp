#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"

#include "Common/Catalog/Records/CDBProgress.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"
#include "Common/XBase/Code4.h"

using enum CatalogResult;
using Definition = CDBThumbDefnRec;
using Thumbnail = CDBThumbnailRec;

CDBThumbDefnTable::CDBThumbDefnTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "ThumbDefn",
            .idField = "THM_DEF_ID",
            .fields = {{"WIDTH", 'I'}, {"HEIGHT", 'I'}, {"QUALITY", 'I'}, {"DIB_TYPE", 'I'}}},
        {Column<Definition, &Definition::WIDTH>("WIDTH"), Column<Definition, &Definition::HEIGHT>("HEIGHT"),
            Column<Definition, &Definition::QUALITY>("QUALITY"), Column<Definition, &Definition::DIB_TYPE>("DIB_TYPE")})
{
}

CatalogResult CDBThumbDefnTable::AddDefaultRecords()
{
    for (const int32_t size : {240, 120, 48}) {
        CDBThumbDefnRec definition{.WIDTH = size, .HEIGHT = size, .QUALITY = 70};
        CATALOG_TRY(AddRecord(definition));
    }
    return Success;
}

CDBThumbTable::CDBThumbTable(CDBConnectionCore& core, int64_t definitionID)
    : CDBImageTable(core, "Thumb" + std::to_string(definitionID), "ASSET_ID", "AID_ND_TAG",
        {{"ASS_ID_TAG", "ASSET_ID"}, {"AID_ND_TAG", "ASSET_ID", NotDeleted}}, {{"IS_EMBED", 'I'}},
        {Column<Thumbnail, &Thumbnail::IS_EMBED>("IS_EMBED")})
    , m_definitionID(definitionID)
{
}

CatalogResult CDBThumbTable::GetImage(int64_t assetID, CDBThumbnailRec& thumbnail)
{
    thumbnail.THM_DEF_ID = m_definitionID;
    return CDBImageTable::GetImage(assetID, thumbnail);
}

CatalogResult CDBThumbTable::GetSize(int64_t assetID, double& bytes)
{
    return VisitRows("AID_ND_TAG", assetID, [&] { bytes += Get<int32_t>("SIZE"); });
}

CatalogResult CDBThumbTable::IsThumbnailCurrent(
    int64_t assetID, int32_t boxWidth, int32_t boxHeight, int32_t imageWidth, int32_t imageHeight, Fit& fit)
{
    const CatalogResult found = SeekIn("AID_ND_TAG", assetID);
    fit = {};
    if (found == NotFound)
        return Success;
    CATALOG_TRY(found);
    const bool tooSmall = boxWidth && boxHeight && Get<int32_t>("WIDTH") < boxWidth
        && Get<int32_t>("HEIGHT") < boxHeight && imageWidth > boxWidth && imageHeight > boxHeight;
    fit = {.found = true, .current = !tooSmall, .embedded = Get<bool>("IS_EMBED")};
    return Success;
}

CatalogResult CDBThumbTable::IsThumbnailCurrentForTransform(int64_t assetID, int32_t boxWidth, int32_t boxHeight,
    int32_t imageWidth, int32_t imageHeight, int32_t colourTransform, Fit& fit)
{
    CATALOG_TRY(IsThumbnailCurrent(assetID, boxWidth, boxHeight, imageWidth, imageHeight, fit));
    if (!fit.found)
        return Success;
    const auto width = Get<int32_t>("WIDTH");
    const auto height = Get<int32_t>("HEIGHT");
    const bool isWholeImage = width == imageWidth && height == imageHeight;
    const bool fits = !boxWidth || !boxHeight || width == boxWidth || height == boxHeight
        || (isWholeImage && width <= boxWidth && height <= boxHeight);
    fit.current = fits && Get<int32_t>("CLR_TRFM") == colourTransform;
    return Success;
}

CDBTableBase& CDBThumbTable::Owners() const
{
    return Tables().Get<CDBAssetTable>();
}

CatalogResult CDBThumbTable::CopyInFolderOrder(CDBThumbTable& compact, CDBProgress* progress)
{
    CATALOG_TRY(compact.CreateTable());
    CATALOG_TRY(compact.OpenTable());
    auto& assets = Tables().Get<CDBAssetTable>();
    CATALOG_TRY(assets.VisitByFolder([&] {
        CDBThumbnailRec thumbnail;
        if (const CatalogResult found = GetImage(assets.CurrentAssetID(), thumbnail); !Succeeded(found))
            return IgnoreNotFound(found);
        CATALOG_TRY(compact.AddRecordUnchecked(thumbnail));
        return !progress || progress->Step() ? Success : Cancelled;
    }));
    return compact.CloseTable();
}

CatalogResult CDBThumbTable::CompactThumbTable(CDBProgress* progress)
{
    if (m_core.Access() != CatalogAccess::Exclusive)
        return NeedsExclusive;
    CDBThumbTable compact(m_core, m_definitionID);
    compact.m_schema.name = "Temp" + Name();
    if (const CatalogResult copied = CopyInFolderOrder(compact, progress); !Succeeded(copied)) {
        (void)compact.CloseTable(); // the first failure is the one to tell
        (void)m_core.DeleteTable(m_core.Folder(), compact.Name());
        return copied;
    }
    CATALOG_TRY(CloseTable());
    const int replaced = xbase::Code4::replaceTable(m_core.TablePath(compact.Name()), m_core.TablePath(Name()));
    CATALOG_TRY(OpenTable());
    if (progress)
        progress->Step();
    return Map(replaced);
}

CDBFaceThumbTable::CDBFaceThumbTable(CDBConnectionCore& core)
    : CDBImageTable(core, "FaceThumbnail", "FACE_ID", "FAC_ID_TAG", {{"FAC_ID_TAG", "FACE_ID", NotDeleted}})
{
}

CatalogResult CDBFaceThumbTable::AddRecord(CDBFaceThumbnailRec& thumbnail)
{
    const CatalogResult face = Tables().Get<CDBFaceTable>().CheckIDExists(thumbnail.FACE_ID);
    CATALOG_TRY(face == NoSuchRecord ? NoSuchOwner : face);
    return CDBImageTable::AddRecord(thumbnail);
}

CDBTableBase& CDBFaceThumbTable::Owners() const
{
    return Tables().Get<CDBFaceTable>();
}

CDBPersonThumbTable::CDBPersonThumbTable(CDBConnectionCore& core)
    : CDBImageTable(core, "PersonThumbnail", "PERSON_ID", "PERSON_TAG", {{"PERSON_TAG", "PERSON_ID", NotDeleted}})
{
}

CatalogResult CDBPersonThumbTable::AddRecord(CDBPersonThumbnailRec& thumbnail)
{
    const CatalogResult person = Tables().Get<CDBPersonTable>().CheckIDExists(thumbnail.PERSON_ID);
    CATALOG_TRY(person == NoSuchRecord ? NoSuchOwner : person);
    return CDBImageTable::AddRecord(thumbnail);
}

CDBTableBase& CDBPersonThumbTable::Owners() const
{
    return Tables().Get<CDBPersonTable>();
}
