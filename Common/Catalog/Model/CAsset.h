// CAsset: what the catalog knows of one directory entry, and the way back into the catalog.
//
// The record is a cache and the unit that is written. Its lock is held for moments only, never while the catalog is
// asked: the window's thread reads loaded values without waiting.
#pragma once

#include "Common/Catalog/Folders/EntryTypes.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Metadata/MetadataValue.h"

#include <functional>
#include <map>
#include <mutex>

class CDatabaseAccess;
class CDirEntry;

class CAsset {
public:
    explicit CAsset(const CDirEntry& entry)
        : m_entry(entry)
    {
    }

    // Brings the fields into the record as far as the mode allows. False when the catalog doesn't know the item.
    bool Ensure(AssetField::Mask fields, LoadMode mode, const CDBIDVector& fieldIDs = {});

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

    // Metadata fields that have no column of their own.
    bool GetFieldValue(const CMetadataFieldDefn& field, MetadataValue& value, LoadMode mode);
    bool SetFieldValue(const CMetadataFieldDefn& field, const MetadataValue& value, StoreMode mode);
    // Those of a camera's maker: the catalog keeps only the note, which is decoded when somebody asks.
    bool GetMakerNoteValue(const CMetadataFieldDefn& field, MetadataValue& value, LoadMode mode);
    // Keywords, categories and collections.
    bool GetAssignments(const CMetadataFieldDefn& field, MetadataValue& value, LoadMode mode);

    int64_t GetAssetID(LoadMode mode);
    // Writes what changed. The file's size and times go into a record that exists only when its file was written or
    // read again: until then, others may have put another picture there, which the scan knows by these.
    enum class FileFacts { AreKept, AreRenewed };
    bool Commit(bool addIfMissing, FileFacts facts = FileFacts::AreKept);
    CatalogResult TryCommit(bool addIfMissing, FileFacts facts);
    void Merge(const CDBAssetRec& loaded, AssetField::Mask fields); // from a listing or a scan; own changes stay
    void Reset();                                                   // the next question asks the catalog again

    CDBAssetRec* Lock()
    {
        m_lock.lock();
        return &m_record;
    }
    void Unlock() { m_lock.unlock(); }

    std::atomic<int> categorySortOrder = -1, collectionSortOrder = -1; // in what is shown now

private:
    [[nodiscard]] CDatabaseAccess* GetDatabase() const;
    [[nodiscard]] bool PrepareIdentity(CDBAssetRec& record, bool create) const;
    bool AskCatalog(AssetField::Mask fields, const CDBIDVector& fieldIDs);
    void ReadFile();

    const CDirEntry& m_entry;
    std::recursive_mutex m_lock; // guards what follows
    CDBAssetRec m_record;
    bool m_isFileRead = false;
    int m_settersAtWork = 0;
    AssetField::Mask m_fromFile = 0; // of the changed fields: nobody set them, the file was read
    std::unique_ptr<std::map<METADATA_TAG, QString>> m_pMakerNote;
    struct Assigned {
        MetadataValue::Assignments items;
        bool mayBeOld = false; // still better than none for whoever can't wait: a list that is being grouped
    };
    std::map<METADATA_TAG, Assigned> m_assignments; // those that were asked
    int m_membershipChanges = 0;                    // an answer from before the last one may be old
};
