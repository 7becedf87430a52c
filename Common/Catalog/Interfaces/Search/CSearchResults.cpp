#include "Common/Catalog/Interfaces/Search/CSearchResults.h"

#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"

using enum CatalogResult;

namespace {

constexpr size_t s_batchSize = 100;

} // namespace

CSearchResults::CSearchResults(
    CDBTableManager& tables, AssetField::Mask fields, const CDBIDVector& fieldIDs, Records& records)
    : m_assets(tables.Get<CDBAssetTable>())
    , m_paths(tables)
    , m_fields(fields)
    , m_fieldIDs(fieldIDs)
    , m_records(&records)
{
}

CSearchResults::CSearchResults(
    CDBTableManager& tables, AssetField::Mask fields, const CDBIDVector& fieldIDs, CQueryResultQueue& queue)
    : m_assets(tables.Get<CDBAssetTable>())
    , m_paths(tables)
    , m_fields(fields)
    , m_fieldIDs(fieldIDs)
    , m_queue(&queue)
    , m_batch(std::make_shared<Records>())
    , m_records(m_batch.get())
{
}

CatalogResult CSearchResults::AddCurrent(int percent)
{
    auto record = std::make_unique<CDBAssetRec>();
    m_assets.ReadAssetFields(*record, m_fields);
    const int64_t assetID = record->ASSET_ID;
    if (!m_fieldIDs.IsEmpty())
        CATALOG_TRY(m_assets.ReadFieldValues(record->FieldValues, m_fieldIDs, assetID));
    CATALOG_TRY(m_paths.Complete(*record, m_fields));
    m_records->Add(assetID, std::move(record));
    return m_queue && m_records->GetCount() >= s_batchSize ? Post(0, percent) : Success;
}

CatalogResult CSearchResults::Post(int status, int percent)
{
    if (!m_queue->Post(std::exchange(m_batch, std::make_shared<Records>()), status, percent))
        return Cancelled;
    m_records = m_batch.get();
    return Success;
}

CatalogResult CSearchResults::Finish(CatalogResult result)
{
    if (Succeeded(result))
        return Post(static_cast<int>(Done), 100);
    m_queue->Post({}, static_cast<int>(result), 100);
    return result;
}
