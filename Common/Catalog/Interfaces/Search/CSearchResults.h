// CSearchResults: takes what a search finds, into a collection or, a hundred records at a time, into a queue.
#pragma once

#include "Common/Catalog/Interfaces/Private/CDBFolderPath.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Catalog/Records/CollectionClass.h"
#include "Common/Catalog/Records/CQueryResultQueue.h"

class CDBAssetTable;

class CSearchResults {
public:
    using Records = CollectionClass<CDBAssetRec>;

    CSearchResults(CDBTableManager& tables, AssetField::Mask fields, const CDBIDVector& fieldIDs, Records& records);
    CSearchResults(
        CDBTableManager& tables, AssetField::Mask fields, const CDBIDVector& fieldIDs, CQueryResultQueue& queue);

    // From the asset table's current row. Cancelled when nobody reads the queue any more.
    CatalogResult AddCurrent(int percent);
    // Posts the last records, or that the search failed. Only with a queue.
    CatalogResult Finish(CatalogResult result);

private:
    CatalogResult Post(int status, int percent);

    CDBAssetTable& m_assets;
    CDBFolderPath m_paths;
    const AssetField::Mask m_fields;
    const CDBIDVector& m_fieldIDs;
    CQueryResultQueue* m_queue = nullptr;
    std::shared_ptr<Records> m_batch; // the next one for the queue
    Records* m_records;               // where records go: the caller's or m_batch
};
