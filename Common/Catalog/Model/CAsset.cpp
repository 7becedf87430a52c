#include "Common/Catalog/Model/CAsset.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Model/AssetFields.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"

namespace {

// Always read together: one look at the row gives them all.
constexpr AssetField::Mask UsualFields = AssetField::ForReading;

// What has no value is as good as loaded when the catalog doesn't know the item.
constexpr AssetField::Mask AllFields = ~AssetField::Mask{0};

} // namespace

bool CAsset::PrepareIdentity(CDBAssetRec& record, bool create) const
{
    record.NAME = m_entry.GetName();
    record.FOLDER_ID = m_entry.GetFolderID(create);
    record.FILE_TP_ID = m_entry.GetFileTypeID();
    return record.FOLDER_ID != 0;
}

bool CAsset::Ensure(AssetField::Mask fields, LoadMode mode)
{
    CDatabaseAccess* const database = m_entry.GetDataManager() ? m_entry.GetDataManager()->GetDatabase() : nullptr;
    CDBAssetRec asked;
    {
        const std::lock_guard lock(m_lock);
        if (mode == LoadMode::Loaded || (mode != LoadMode::CatalogAgain && (m_record.LoadedFields & fields) == fields))
            return m_record.ASSET_ID != 0;
        asked.ASSET_ID = m_record.ASSET_ID;
    }
    if (!database || m_entry.IsExcluded())
        return false;

    std::vector<CDBAssetRec> records;
    if (asked.ASSET_ID != 0 || PrepareIdentity(asked, false)) {
        records.push_back(std::move(asked));
        if (!database->Do(CDatabaseRequestManager::LookUpAssets, records, fields | UsualFields, CDBIDVector()))
            return false; // busy or broken: ask again next time
    }
    const bool found
        = !records.empty() && !(records[0].LookupStatus & AssetLookup::Missing) && records[0].ASSET_ID != 0;
    if (found)
        Merge(records[0], fields | UsualFields);
    else
        Merge(CDBAssetRec(), AllFields);
    return found;
}

void CAsset::Merge(const CDBAssetRec& loaded, AssetField::Mask fields)
{
    const std::lock_guard lock(m_lock);
    m_record.ASSET_ID = loaded.ASSET_ID;
    m_record.TS = loaded.TS;
    CopyAssetFields(loaded, m_record, fields & ~m_record.ChangedFields);
    if (!loaded.FieldValues.IsEmpty())
        m_record.FieldValues = loaded.FieldValues;
}

void CAsset::Reset()
{
    const std::lock_guard lock(m_lock);
    m_record = CDBAssetRec();
}

int64_t CAsset::GetAssetID(LoadMode mode)
{
    {
        const std::lock_guard lock(m_lock);
        if (m_record.ASSET_ID != 0 || mode == LoadMode::Loaded)
            return m_record.ASSET_ID;
    }
    if (!Ensure(AssetField::NAME, LoadMode::CatalogAgain) && mode == LoadMode::CatalogOrFile)
        Commit(true);
    const std::lock_guard lock(m_lock);
    return m_record.ASSET_ID;
}

bool CAsset::Set(AssetField::Mask fields, StoreMode mode, const std::function<void(CDBAssetRec&)>& change)
{
    CDBAssetRec before;
    {
        const std::lock_guard lock(m_lock);
        CopyAssetFields(m_record, before, fields);
        before.LoadedFields = m_record.LoadedFields & fields;
        before.ChangedFields = m_record.ChangedFields;
        change(m_record);
        m_record.LoadedFields |= fields;
        m_record.ChangedFields |= fields;
    }
    if (mode == StoreMode::Record || Commit(true))
        return true;

    const std::lock_guard lock(m_lock);
    CopyAssetFields(before, m_record, fields);
    m_record.LoadedFields = (m_record.LoadedFields & ~fields) | before.LoadedFields;
    m_record.ChangedFields = before.ChangedFields;
    return false;
}

bool CAsset::Commit(bool addIfMissing)
{
    CDatabaseAccess* const database = m_entry.GetDataManager() ? m_entry.GetDataManager()->GetDatabase() : nullptr;
    if (!database || m_entry.IsExcluded())
        return false;

    std::vector<CDBAssetRec> records(1);
    {
        const std::lock_guard lock(m_lock);
        records[0] = m_record;
    }
    const AssetField::Mask written = records[0].ChangedFields;
    if (!PrepareIdentity(records[0], addIfMissing))
        return false;

    int32_t missing = 0;
    if (!database->Do(CDatabaseRequestManager::UpdateAssets, records, addIfMissing, false, missing) || missing != 0)
        return false;

    const std::lock_guard lock(m_lock);
    m_record.ASSET_ID = records[0].ASSET_ID;
    m_record.FOLDER_ID = records[0].FOLDER_ID;
    m_record.TS = records[0].TS;
    m_record.ChangedFields &= ~written; // others may have been changed meanwhile
    return true;
}
