// CBatchFileRenameController: the files of one batch rename: their new names for the preview, and the run.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/Batch/Pipeline/BatchReport.h"
#include "Products/Mirell/Batch/Pipeline/IBatchHost.h"
#include "Products/Mirell/BatchRename/Names/RenameRules.h"

class CBatchFileRenameController {
public:
    explicit CBatchFileRenameController(const CDirRefTable& files, PlaceholderStyle style = {});

    [[nodiscard]] int GetCount() const { return int(m_files.size()); }
    [[nodiscard]] QString GetName(int file) const { return m_files[size_t(file)].entry->GetName(); }
    [[nodiscard]] const DetectedTemplate& GetDetected() const { return m_detected; } // in the first name

    // By the rules alone: taken names get their numbers in the run. On any thread; placeholders may read the file.
    [[nodiscard]] QString GetNewName(const CBatchFileRenameParams& params, int file) const;

    // On a worker. Either every file that the log calls done has its new name, or none has.
    [[nodiscard]] BatchReport Run(
        CDataManager& dataManager, const CBatchFileRenameParams& params, IBatchHost& host) const;

private:
    struct File {
        DirEntryRefCountPtr entry;
        int number; // the same for "x.CR2" and "x.jpg"
    };
    std::vector<File> m_files;
    const PlaceholderStyle m_style;
    DetectedTemplate m_detected;
};
