#include "Common/Catalog/Tables/Upkeep/ImportTables.h"

#include <QHash>

using Root = CDBImportRootRec;
using File = CDBImportRec;

CDBImportRootTable::CDBImportRootTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "ImportRoot",
            .idField = "IMR_ID",
            .fields = {{"IMR_NAME", 'C', 1040}, {"IMR_UID", 'C', 255}, {"IMR_TYPE", 'C', 32}}},
        {Column<Root, &Root::IMR_NAME>("IMR_NAME"), Column<Root, &Root::IMR_UID>("IMR_UID"),
            Column<Root, &Root::IMR_TYPE>("IMR_TYPE")})
{
}

CDBImportTable::CDBImportTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "Import",
            .idField = "IM_ID",
            .fields = {{"IMR_ID", 'B'}, {"IM_LM_TIME", '7'}, {"IM_UID", 'C', 255}, {"IM_F_NAME", 'C', 255}},
            .tags = {{"IMR_ID_TAG", "IMR_ID", NotDeleted}}},
        {Column<File, &File::IMR_ID>("IMR_ID"), Column<File, &File::IM_LM_TIME>("IM_LM_TIME"),
            Column<File, &File::IM_UID>("IM_UID"), Column<File, &File::IM_F_NAME>("IM_F_NAME")})
{
}

CatalogResult CDBImportTable::GetRecordsOfRoot(int64_t rootID, Records& records)
{
    return VisitRows("IMR_ID_TAG", rootID, [&] { AddCurrentTo(records); });
}

CatalogResult CDBImportTable::InitImportOnlyNewState(int64_t rootID, std::vector<CDBImportCandidate>& candidates)
{
    QHash<QString, FileTime> newest; // by the file's identifier
    CATALOG_TRY(VisitRows("IMR_ID_TAG", rootID, [&] {
        FileTime& time = newest[Get<QString>("IM_UID")];
        time = std::max(time, Get<FileTime>("IM_LM_TIME"));
    }));
    for (CDBImportCandidate& candidate : candidates) {
        const auto imported = newest.constFind(candidate.uid);
        if (imported != newest.constEnd() && !EarlierInMilliseconds(*imported, candidate.lastModified))
            candidate.alreadyImported = true;
    }
    return CatalogResult::Success;
}
