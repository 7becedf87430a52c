// CScanner: compares listed files with their catalog records and reads what is new or has changed.
//
// The pipeline: facts of many files at once, one question to the catalog for all of them, pictures read on all
// processors, stored by the program's one writer. What the window shows comes first, wherever the person scrolls.
#pragma once

#include "Common/Catalog/Browse/BrowseMessages.h"
#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/CCatalogWriter.h"
#include "Common/Catalog/Model/CMetadataHandler.h"

#include <unordered_set>

class CScanner {
public:
    CScanner(CDataManager& dataManager, std::shared_ptr<CFolderEnumJob> job, const CScanParam& param);

    void Run(); // until everything is scanned and stored, or the job cancelled

private:
    CDirRefTable TakeNextBatch();
    CDirRefTable FindChanged(const CDirRefTable& batch); // others get their records at once
    ScannedPicture Read(const DirEntryRefCountPtr& entry) const;
    void Report(const CDirRefTable& entries);
    void ImproveThumbnails(CCatalogWriter& writer, const std::stop_token& quit);

    CDataManager& m_dataManager;
    const std::shared_ptr<CFolderEnumJob> m_job;
    const CScanParam& m_param;
    CMetadataHandler::LoadRequest m_loadRequest;

    const CDirRefTable m_entries;
    int m_next = 0;
    std::unordered_set<DirEntryRefCountPtr> m_taken;
    CDirRefTable m_small; // have a small preview for a thumbnail
    int m_done = 0;
};
