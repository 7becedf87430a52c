#include "indexer/Work/CatalogWork.h"

#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CFolderEnumJob.h"
#include "Common/Catalog/Browse/CMasterList.h"
#include "Common/Catalog/Browse/CScanner.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Tables/CatalogRepair.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Platform/Files.h"

namespace {

// Whether it was read to its end; the job's fault says what was wrong with single files.
bool Scan(CDataManager& data, const std::shared_ptr<CFolderEnumJob>& job, const CDirRefTable& files, CScanParam how,
    const std::stop_token& quit)
{
    how.visibleEntries = [] { return CDirRefTable(); }; // as in a window: good thumbnails follow the quick ones
    job->SetResults(files, nullptr);
    const std::stop_callback cancel(quit, [&] { job->Cancel(); });
    CScanner(data, job, how).Run();
    return !job->IsCancelled();
}

} // namespace

bool IsCatalogReady(const QString& catalogPath)
{
    return CheckCatalogDescriptor(catalogPath, MissingDescriptor::IsReported) == DescriptorState::Ours
        && orv::IsFolder(catalogPath) && FindCutTables(catalogPath).empty() && !CDBTableManager::IsDamaged(catalogPath);
}

FolderScan CatalogFolder(
    CDataManager& data, const QString& path, const CScanParam& how, Wanted wanted, const std::stop_token& quit)
{
    const DirEntryRefCountPtr folder = data.GetEntryForPath(path);
    if (!folder || !folder->Exists(true) || !folder->IsFolder())
        return {};
    if (folder->IsExcluded())
        return {.isComplete = true};
    const auto job = std::make_shared<CFolderEnumJob>();
    CDirRefTable children;
    if (!CMasterList::ReadFolder(folder, *job, {}, children) || !job->GetFault().isEmpty())
        return {};
    CDirRefTable files = children.Filter([wanted](const IDirEntry& entry) {
        return !entry.IsFolder() && !entry.IsHidden() && (wanted == Wanted::AllFiles || entry.IsImage());
    });
    if (!Scan(data, job, files, how, quit) || !files.LoadRecords(data, AssetField::WIDTH))
        return {};

    FolderScan result{.isComplete = true};
    for (const DirEntryRefCountPtr& file : files) {
        const bool isKnown = file->GetAssetID(LoadMode::Loaded) != 0;
        const bool isGood = isKnown && (!file->IsImage() || file->GetWidth(LoadMode::Loaded).value_or(0) > 0);
        ++(isGood ? result.filesDone : result.filesFailed);
        result.isComplete &= isKnown || !file->Exists(true);
    }
    return result;
}

bool CatalogFiles(CDataManager& data, const QStringList& paths, const CScanParam& how, const std::stop_token& quit)
{
    CDirRefTable files;
    for (const QString& path : paths)
        if (const DirEntryRefCountPtr file = data.GetEntryForPath(path); file && file->Exists(true))
            files.Add(file);
    return Scan(data, std::make_shared<CFolderEnumJob>(), files, how, quit)
        && std::ranges::all_of(files, [](const DirEntryRefCountPtr& file) {
               return file->GetAssetID(LoadMode::Catalog) != 0 || file->IsExcluded() || !file->Exists(true);
           });
}

std::optional<OrphanCount> CountOrphans(CDataManager& data, const std::stop_token& quit)
{
    const CDatabaseAccess* const database = data.GetDatabase();
    if (!database)
        return {};
    OrphanCount count;
    CRecordEntries entries(data);
    const CDBSearchCriteria everything{.masks = QStringLiteral(""),
        .flags = SearchFlag::SkipFolders,
        .resultFields = AssetField::NAME | AssetField::FolderPath};
    const auto take = [&](const CollectionClass<CDBAssetRec>& records) {
        for (const CDBAssetRec& record : records) {
            if (quit.stop_requested())
                return false;
            const DirEntryRefCountPtr entry = entries.GetEntry(record);
            ++(entry && IsLost(*entry) ? count.orphans : count.others);
        }
        return true;
    };
    if (!database->Do(CDatabaseRequestManager::StreamAssetList, everything, take))
        return {};
    return count;
}
