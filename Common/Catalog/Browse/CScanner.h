// CScanner: compares listed files with their catalog records and reads what is new or has changed.
//
// The pipeline: facts of many files at once, one question to the catalog for all of them, pictures read on all
// processors, stored by the program's one writer. What the window shows comes first, wherever the person scrolls.
#pragma once

#include "Common/Catalog/Browse/BrowseMessages.h"
#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/CCatalogWriter.h"
#include "Common/Catalog/Model/CMetadataHandler.h"

#include <atomic>
#include <unordered_set>

class IFaceWork;

class CScanner {
public:
    CScanner(CDataManager& dataManager, std::shared_ptr<CFolderEnumJob> job, const CScanParam& param);

    void Run(); // the job's listing, until everything is scanned and stored or the job cancelled
    // What has happened in its folders since; the job's state stays.
    void Update(const CDirRefTable& written, const CDirRefTable& removed);

private:
    bool Scan(const CDirRefTable& batch); // false: cancelled
    CDirRefTable TakeNextBatch();
    struct Comparison;                                                      // what the catalog's records say of files
    CDirRefTable FindChanged(const CDirRefTable& files, bool adopts) const; // others get their records at once
    bool Compare(const CDirRefTable& files, Comparison& found) const;
    void CompareFile(const DirEntryRefCountPtr& file, int64_t size, const CDBAssetRec& record, Comparison& found) const;
    CDirRefTable GiveOwnRecords(Comparison& found) const;
    void TellOfUnstored() const;
    std::optional<ScannedPicture> Read(const DirEntryRefCountPtr& entry) const;
    ScannedPicture ReadOnce(const DirEntryRefCountPtr& entry) const;
    void FindOrphans();
    CDirRefTable MarkLost(const CDirRefTable& entries, const CDirRefTable& renamed = {});
    void FindLostOriginals();
    void ImproveThumbnails();

    CDataManager& m_dataManager;
    const std::shared_ptr<CFolderEnumJob> m_job;
    const CScanParam& m_param;
    std::stop_token m_quit;
    CCatalogWriter* const m_pWriter;             // null: nothing is written
    const std::shared_ptr<IFaceWork> m_faceWork; // null, too, where nothing is written
    CMetadataHandler::LoadRequest m_loadRequest;

    CDirRefTable m_entries;
    int m_next = 0;
    bool m_isQuiet = false; // the last batch had no news
    std::unordered_set<DirEntryRefCountPtr> m_taken;
    CDirRefTable m_small; // have a small preview for a thumbnail
    CDirRefTable m_gone;
    CDirRefTable m_new;                           // to the catalog
    mutable std::atomic<bool> m_hasMoved = false; // others have moved or renamed some
};
