// Which files have to be scanned again: they are compared with their records.
#include "Common/Catalog/Interfaces/CDBAssetInterface.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"

using enum CatalogResult;

namespace {

constexpr int s_orientationText = 40017; // names the field that tells how the camera was held
constexpr AssetField::Mask s_scanFields = AssetField::SIZE | AssetField::FTMODIFIED | AssetField::LMTSCNCMPL
    | AssetField::HASEXIFSCN | AssetField::HASORVDBSC | AssetField::ISORPHAN;
constexpr AssetField::Mask s_thumbnailFields = AssetField::WIDTH | AssetField::HEIGHT | AssetField::ISTHMBROT;

} // namespace

// True also when nobody knows.
CatalogResult CDBAssetInterface::IsUpright(int64_t assetID, bool& upright)
{
    upright = true;
    const CDBFieldSetFieldRec* field = Tables().Get<CDBFieldSetFieldTable>().FindByText(s_orientationText);
    if (!field)
        return Success;
    CDBFieldValueRecMap values;
    const int64_t fieldID = field->FLD_SET_ID;
    CATALOG_TRY(Tables().Get<CDBAssetTable>().ReadFieldValues(values, {fieldID}, assetID));
    const auto* value = values.FindAs<CDBFieldValueSingleLookupList>(fieldID);
    if (!value || value->GetValue() == 0)
        return Success;
    CDBLookupListItemRec item;
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBLookupListItemTable>().GetRecord(value->GetValue(), item)));
    upright = item.KEY.isEmpty() || item.KEY == u"1";
    return Success;
}

CatalogResult CDBAssetInterface::CheckThumbnails(CDBAssetRec& record, const ScanOptions& options)
{
    using namespace AssetScan;
    uint16_t& status = record.LookupStatus;
    const auto note = [&](const CDBThumbTable::Fit& fit, uint16_t unfit, uint16_t embedded) {
        if (!fit.found)
            status |= NeedsScan;
        else if (!fit.current)
            status |= unfit;
        if (fit.embedded)
            status |= embedded;
        return fit.found && fit.current;
    };
    CDBThumbTable* first = Tables().GetThumbTable(1);
    CDBThumbTable* second = Tables().GetThumbTable(2);
    if (!first || !second)
        return NoTable;

    CDBThumbTable::Fit fit;
    bool firstFits = true;
    if (options.examineFirstDefinition) {
        CATALOG_TRY(first->IsThumbnailCurrent(
            record.ASSET_ID, options.thumbnailWidth, options.thumbnailHeight, record.WIDTH, record.HEIGHT, fit));
        firstFits = note(fit, FirstThumbnailUnfit, FirstThumbnailEmbedded);
    }
    if (firstFits) {
        CATALOG_TRY(second->IsThumbnailCurrentForTransform(record.ASSET_ID, options.thumbnailWidth,
            options.thumbnailHeight, record.WIDTH, record.HEIGHT, options.colourTransform, fit));
        if (fit.found && fit.current)
            status = 0;
        note(fit, SecondThumbnailUnfit, SecondThumbnailEmbedded);
    }

    bool upright = true;
    CATALOG_TRY(IsUpright(record.ASSET_ID, upright));
    const bool isTurned = record.ISTHMBROT == TriState::Yes;
    if (options.autoRotate ? !upright && !isTurned : isTurned)
        status |= NeedsScan;
    return Success;
}

CatalogResult CDBAssetInterface::GetScanInfo(
    std::vector<CDBAssetRec>& records, AssetField::Mask fields, const CDBIDVector& fieldIDs, const ScanOptions& options)
{
    using namespace AssetScan;
    auto& assets = Tables().Get<CDBAssetTable>();
    fields |= s_scanFields | (options.examineThumbnails ? s_thumbnailFields : 0);
    for (CDBAssetRec& record : records) {
        record.LookupStatus = 0;
        if (record.FOLDER_ID == 0 || record.NAME.isEmpty()) {
            record.LookupStatus = NoFolderOrName;
            continue;
        }
        const FileTime modified = record.FTMODIFIED; // of the file; reading may put the catalog's time there
        const int64_t size = record.SIZE;            // 0: not told
        int64_t assetID = 0;
        const CatalogResult found = assets.FindAssetByFolderAndName(record.FOLDER_ID, record.NAME, assetID);
        if (found == NotFound) {
            record.LookupStatus = NotInCatalog;
            continue;
        }
        CATALOG_TRY(found);
        CATALOG_TRY(assets.GetAssetInfo(assetID, fields, fieldIDs, record));

        if (!SameTimeInMilliseconds(modified, record.LMTSCNCMPL) || (size > 0 && size != record.SIZE)
            || (options.requireExifScan && record.HASEXIFSCN != TriState::Yes)
            || (options.requireEmbeddedData && record.HASORVDBSC == TriState::Unset))
            record.LookupStatus = NeedsScan;
        else if (options.examineThumbnails)
            CATALOG_TRY(CheckThumbnails(record, options));

        if (record.ISORPHAN == TriState::Yes && record.RSVDMEMO1.isEmpty()) { // its file is back
            record.ISORPHAN = TriState::No;
            record.ChangedFields |= AssetField::ISORPHAN;
            // Or another one has its name: the mark stays until a scan has told them apart, which may be cancelled.
            if (!(record.LookupStatus & NeedsScan) && Succeeded(CheckWritable())) {
                CDBAssetRec found{.ASSET_ID = assetID, .ISORPHAN = TriState::No, .ChangedFields = AssetField::ISORPHAN};
                CATALOG_TRY(assets.UpdateRecord(found, false));
            }
        }
    }
    return Success;
}
