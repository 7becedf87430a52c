// CAsset: what the catalog knows of one directory entry, and the way back into the catalog.
//
// The record is a cache and the unit that is written. Its lock is held for moments only, never while the catalog is
// asked: the window's thread reads loaded values without waiting.
#pragma once

#include "Common/Catalog/Folders/EntryTypes.h"
#include "Common/Catalog/Records/CDBAssetRec.h"

#include <functional>
#include <mutex>

class CDirEntry;

class CAsset {
public:
    explicit CAsset(const CDirEntry& entry)
        : m_entry(entry)
    {
    }

    // Brings the fields into the record as far as the mode allows. False when the catalog doesn't know the item.
    bool Ensure(AssetField::Mask fields, LoadMode mode);

    // Reads values of the record; makes sure of the fields first.
    template<class Result, class Read>
    Result Get(AssetField::Mask fields, LoadMode mode, Read read)
    {
        if (mode != LoadMode::Loaded)
            Ensure(fields, mode);
        const std::lock_guard lock(m_lock);
        return (m_record.LoadedFields & fields) == fields ? read(m_record) : Result();
    }

    // Changes the record and, unless the mode says otherwise, the catalog, which gets the item when it lacks it.
    // False when the catalog didn't take it: everything is as before.
    bool Set(AssetField::Mask fields, StoreMode mode, const std::function<void(CDBAssetRec&)>& change);

    int64_t GetAssetID(LoadMode mode);
    bool Commit(bool addIfMissing);                                 // writes what changed
    void Merge(const CDBAssetRec& loaded, AssetField::Mask fields); // from a listing or a scan; own changes stay
    void Reset();                                                   // the next question asks the catalog again

    CDBAssetRec* Lock()
    {
        m_lock.lock();
        return &m_record;
    }
    void Unlock() { m_lock.unlock(); }

    int categorySortOrder = -1, collectionSortOrder = -1; // in what is shown now

private:
    [[nodiscard]] bool PrepareIdentity(CDBAssetRec& record, bool create) const;

    const CDirEntry& m_entry;
    std::recursive_mutex m_lock; // guards the record
    CDBAssetRec m_record;
};
