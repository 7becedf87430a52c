// CFileOpEngine: runs a file operation step by step, asks the person and keeps entries and catalog in step.
#pragma once

#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Model/RelatedFiles.h"
#include "Common/Platform/Files.h"

class CFileOpEngine {
public:
    explicit CFileOpEngine(CFileOpRequest& request);

    FileOpResult Run();

private:
    enum class Step { Done, Skipped, Stop }; // Stop: m_result says why
    Step Stop(FileOpResult result, const QString& error = {});

    Step CopyOrMove(const DirEntryRefCountPtr& entry, const QString& folder, QString name, bool isRelated);
    Step CopyOrMoveRelated(
        const std::vector<RelatedFile>& related, const IDirEntry& picture, const QString& folder, const QString& name);
    Step TransferFolder(const DirEntryRefCountPtr& entry, const QString& target);
    Step TransferFile(const DirEntryRefCountPtr& entry, const QString& target, orv::IfThere ifThere);
    orv::Result<> CopyContents(const DirEntryRefCountPtr& entry, const QString& target, orv::IfThere ifThere);
    void RemoveLeftovers(const std::vector<RelatedFile>& old);
    void CopyRecord(const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& copy);

    Step Delete(const DirEntryRefCountPtr& entry);
    orv::Result<> DeleteOne(const DirEntryRefCountPtr& entry, bool forEver);
    Step Rename(const DirEntryRefCountPtr& entry);

    FileOpAnswer Ask(FileOpContext::State state, const orv::Error& error = {});
    bool Report(uint64_t done, uint64_t total); // false: cancelled

    CFileOpRequest& m_request;
    CDataManager* m_pDataManager = nullptr;
    FileOpContext m_context;
    FileOpResult m_result = FileOpResult::Done;
    bool m_deleteForEver;
};
