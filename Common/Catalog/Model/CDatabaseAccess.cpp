#include "Common/Catalog/Model/CDatabaseAccess.h"

namespace {

constexpr int64_t NoExtensionType = 2;

} // namespace

int64_t CDatabaseAccess::GetFileTypeIDByExtension(const QString& extension)
{
    if (extension.isEmpty())
        return NoExtensionType;
    const QString key = extension.toUpper();
    {
        const std::lock_guard lock(m_fileTypeLock);
        if (const auto known = m_fileTypes.find(key); known != m_fileTypes.end())
            return known->second;
    }
    CollectionClass<CDBFileTypeRec> types;
    int64_t id = 0;
    if (Do(CDatabaseRequestManager::GetFileTypeList, key, types) && !types.IsEmpty())
        id = types.GetAt(0).FILE_TP_ID;
    else {
        CDBFileTypeRec type;
        type.NAME = key;
        type.EXT_LIST = key;
        if (Do(CDatabaseRequestManager::AddFileType, type))
            id = type.FILE_TP_ID;
    }
    if (id != 0) {
        const std::lock_guard lock(m_fileTypeLock);
        m_fileTypes[key] = id;
    }
    return id;
}

bool CDatabaseAccess::SetEntriesChanged(const CDBIDVector& assetIDs)
{
    std::vector<CDBAssetRec> records(assetIDs.GetCount());
    for (size_t i = 0; i < records.size(); ++i) {
        records[i].ASSET_ID = assetIDs.GetAt(i);
        records[i].ORVDBUPOFF = TriState::Yes;
        records[i].ORVDBLMT = GetCurrentFileTime();
        records[i].ChangedFields = AssetField::ORVDBUPOFF | AssetField::ORVDBLMT;
    }
    int32_t missing = 0;
    return records.empty() || Do(CDatabaseRequestManager::UpdateAssets, records, false, false, missing);
}
