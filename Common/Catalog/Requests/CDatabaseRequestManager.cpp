#include "Common/Catalog/Requests/CDatabaseRequestManager.h"

#include "Common/Catalog/Records/CQueryResultQueue.h"
#include "Common/Catalog/Requests/CatalogNotifications.h"
#include "Common/Catalog/Requests/CConnectionManager.h"

#include <thread>

namespace {

CatalogResult ToRequestResult(CatalogResult result)
{
    return result == CatalogResult::Success ? CatalogResult::Done : result;
}

CatalogResult CloseHeld(CAssetDatabase* database)
{
    if (!database)
        return CatalogResult::NotSupported;
    const CatalogResult result
        = CConnectionManager::Get().CloseHeldConnection(database->GetPath(), database->GetConnection());
    database->ClearConnection();
    DispatchPendingNotifications();
    return ToRequestResult(result);
}

CatalogResult RunAlone(CAssetDatabase* database, const std::function<CatalogResult(CAssetDatabase*)>& request)
{
    if (!database || database->GetConnection())
        return request(database);
    CAssetDatabase alone = *database;
    const CatalogResult opened = CDatabaseRequestManager::OpenExclusiveConnection(&alone);
    if (!alone.GetConnection()) // a catalog that isn't there is held, too
        return opened;
    const CatalogResult result = opened == CatalogResult::Done ? request(&alone) : opened;
    const CatalogResult closed = CloseHeld(&alone);
    return result == CatalogResult::Done ? closed : result;
}

// Runs the work on a thread of its own, and the callback here.
CatalogResult RunWithQueue(CAssetDatabase* database,
    const std::function<CatalogResult(CAssetDatabase*, CQueryResultQueue&)>& work,
    const std::function<bool(const CQueryResult&)>& take)
{
    if (!database)
        return CatalogResult::NotSupported;

    CQueryResultQueue queue;
    CatalogResult result = CatalogResult::Cancelled;
    std::thread worker([&, own = *database]() mutable {
        result = work(&own, queue);
        if (result != CatalogResult::Done)
            queue.Close(); // nobody posts a last piece
    });

    const CConnectionManager::CallbackScope scope(*database);
    bool taken = true;
    for (CQueryResult piece;
         taken && queue.Read(piece) && (piece.status == 0 || piece.status == static_cast<int>(CatalogResult::Done));) {
        taken = take(piece);
        if (piece.status != 0)
            break;
    }
    queue.Close();
    worker.join();
    return taken ? result : CatalogResult::Cancelled;
}

template<auto Method, class Question, class Piece>
CatalogResult Stream(CAssetDatabase* database, const Question& question, const std::function<bool(Piece&)>& take)
{
    return RunWithQueue(
        database,
        [&](CAssetDatabase* own, CQueryResultQueue& queue) { return Operation<Method>()(own, question, queue); },
        [&](const CQueryResult& piece) {
            const auto records = piece.Get<Piece>();
            return !records || take(*records);
        });
}

// Upkeep that tells how far it is.
template<auto Method, class... Arguments>
CatalogResult RunAloneAndReport(
    CAssetDatabase* database, const CDatabaseRequestManager::Report& report, const Arguments&... arguments)
{
    return RunAlone(database, [&](CAssetDatabase* alone) {
        return RunWithQueue(
            alone,
            [&](CAssetDatabase* own, CQueryResultQueue& queue) {
                return Operation<Method>()(own, arguments..., &queue);
            },
            [&](const CQueryResult& piece) {
                const auto text = piece.Get<QString>();
                return !report || report(text ? *text : QString(), piece.percent);
            });
    });
}

} // namespace

CatalogResult CDatabaseRequestManager::AddFieldSetFields(
    CAssetDatabase* database, std::vector<CDBFieldSetFieldRec>& fields, std::vector<CDBFieldPair>& pairs)
{
    if (database && CConnectionManager::Get().IsOptimizedHold(database->GetPath(), database->GetConnection()))
        return CatalogResult::BadOpenMode;
    return RunAlone(database, [&](CAssetDatabase* alone) {
        return Operation<&CDBFieldSetInterface::AddFieldSetFields>()(alone, fields, pairs);
    });
}

CatalogResult CDatabaseRequestManager::DeleteFieldSetFields(CAssetDatabase* database, const CDBIDVector& fieldIDs)
{
    return RunAlone(database, [&](CAssetDatabase* alone) {
        return Operation<&CDBFieldSetInterface::DeleteFieldSetFields>()(alone, fieldIDs);
    });
}

CatalogResult CDatabaseRequestManager::FaceDetectionRemoveAll(CAssetDatabase* database)
{
    return RunAlone(database, Operation<&CDBFaceRecognitionInterface::FaceDetectionRemoveAll>());
}

CatalogResult CDatabaseRequestManager::RemoveFolderContents(CAssetDatabase* database, const CDBIDVector& folderItemIDs)
{
    return RunAlone(database, [&](CAssetDatabase* alone) {
        return Operation<&CDBMaintenanceInterface::RemoveFolderContents>()(alone, folderItemIDs);
    });
}

CatalogResult CDatabaseRequestManager::RemoveOrphans(
    CAssetDatabase* database, const CDBIDVector& folderItemIDs, const CDBIDVector& assetIDs)
{
    return RunAlone(database, [&](CAssetDatabase* alone) {
        return Operation<&CDBMaintenanceInterface::RemoveOrphans>()(alone, folderItemIDs, assetIDs);
    });
}

CatalogResult CDatabaseRequestManager::BackupCatalog(CAssetDatabase* database, int32_t flags,
    const QString& temporaryFolder, const CDBMaintenanceInterface::TakeFiles& take)
{
    return RunAlone(database, [&](CAssetDatabase* alone) {
        return Operation<&CDBMaintenanceInterface::BackupCatalog>()(alone, flags, temporaryFolder, take);
    });
}

CatalogResult CDatabaseRequestManager::OptimizeDB(CAssetDatabase* database, uint32_t flags, const Report& report)
{
    return RunAloneAndReport<&CDBMaintenanceInterface::OptimizeDB>(database, report, flags);
}

CatalogResult CDatabaseRequestManager::OptimizeWordTable(CAssetDatabase* database, const Report& report)
{
    return RunAloneAndReport<&CDBMaintenanceInterface::PurgeFTSWords>(database, report);
}

CatalogResult CDatabaseRequestManager::ExportCatalog(
    CAssetDatabase* database, const CatalogExport& what, const Report& report)
{
    return RunAloneAndReport<&CDBMaintenanceInterface::ExportCatalog>(database, report, what);
}

CatalogResult CDatabaseRequestManager::ImportCatalog(
    CAssetDatabase* database, const CatalogImport& what, const Report& report)
{
    return RunAloneAndReport<&CDBMaintenanceInterface::ImportCatalog>(database, report, what);
}

CatalogResult CDatabaseRequestManager::StreamOrphanAssetCheckRecs(CAssetDatabase* database, const CDBIDVector& rootIDs,
    const std::function<bool(std::vector<CDBOrphanAssetCheckRec>&)>& take)
{
    return Stream<&CDBMaintenanceInterface::QueueOrphanAssetCheckRecs>(database, rootIDs, take);
}

CatalogResult CDatabaseRequestManager::DeleteCatalog(CAssetDatabase* database)
{
    if (!database)
        return CatalogResult::NotSupported;
    CDBConnection* connection = nullptr;
    CatalogResult result
        = CConnectionManager::Get().ObtainConnection(database->GetPath(), database->GetConnection(), connection);
    if (result == CatalogResult::Success)
        result = connection->DeleteCatalog(database->GetPath());
    if (connection)
        CConnectionManager::Get().ReleaseConnection(*connection);
    return ToRequestResult(result);
}

CatalogResult CDatabaseRequestManager::CreateCatalog(CAssetDatabase* database)
{
    if (!database)
        return CatalogResult::NotSupported;
    CDBConnection* connection = nullptr;
    CatalogResult result = CConnectionManager::Get().ObtainConnection(database->GetPath(), nullptr, connection);
    if (result == CatalogResult::Success)
        result = CatalogResult::CatalogAlreadyThere;
    else if (result == CatalogResult::CatalogNotFound)
        result = connection->CreateCatalog(database->GetPath(), false, false);
    if (connection)
        CConnectionManager::Get().ReleaseConnection(*connection);
    return ToRequestResult(result);
}

CatalogResult CDatabaseRequestManager::OpenExclusiveConnection(CAssetDatabase* database)
{
    if (!database)
        return CatalogResult::NotSupported;
    CDBConnection* connection = nullptr;
    const CatalogResult result = CConnectionManager::Get().ObtainExclusiveConnection(database->GetPath(), connection);
    database->SetConnection(connection);
    return ToRequestResult(result);
}

CatalogResult CDatabaseRequestManager::OpenOptimizedConnection(CAssetDatabase* database, uint32_t groups)
{
    if (!database)
        return CatalogResult::NotSupported;
    CDBConnection* connection = nullptr;
    const CatalogResult result
        = CConnectionManager::Get().ObtainOptimizedConnection(database->GetPath(), groups, connection);
    database->SetConnection(connection);
    return ToRequestResult(result);
}

CatalogResult CDatabaseRequestManager::CloseExclusiveConnection(CAssetDatabase* database)
{
    return CloseHeld(database);
}

CatalogResult CDatabaseRequestManager::CloseOptimizedConnection(CAssetDatabase* database)
{
    return CloseHeld(database);
}

CatalogResult CDatabaseRequestManager::ProbeConnection(CAssetDatabase* database)
{
    if (!database)
        return CatalogResult::NotSupported;
    CDBConnection* connection = nullptr;
    const CatalogResult result
        = CConnectionManager::Get().ObtainConnection(database->GetPath(), database->GetConnection(), connection);
    if (connection)
        CConnectionManager::Get().ReleaseConnection(*connection);
    return ToRequestResult(result);
}

CatalogResult CDatabaseRequestManager::CloseCatalog(CAssetDatabase* database)
{
    if (!database)
        return CatalogResult::NotSupported;
    CConnectionManager::Get().CloseCatalog(database->GetPath());
    return CatalogResult::Done;
}

CatalogResult CDatabaseRequestManager::StreamAssetList(
    CAssetDatabase* database, const CDBSearchCriteria& criteria, const TakePiece& take)
{
    return Stream<&CDBQueryInterface::QueueAssetList>(database, criteria, take);
}

CatalogResult CDatabaseRequestManager::StreamFullTextSearch(
    CAssetDatabase* database, const CDBQueryInterface::WordQuery& query, const TakePiece& take)
{
    return Stream<&CDBQueryInterface::QueueFullTextSearch>(database, query, take);
}

CatalogResult CDatabaseRequestManager::StreamPersonFaceAssetList(
    CAssetDatabase* database, const WhichFaces& which, const std::function<bool(std::vector<CDBFaceAssetRec>&)>& take)
{
    return Stream<&CDBFaceRecognitionQueryInterface::QueuePersonFaceAssetList>(database, which, take);
}

CatalogResult CDatabaseRequestManager::StreamPersonIDList(
    CAssetDatabase* database, const WhichFaces& which, const std::function<bool(std::vector<PersonID>&)>& take)
{
    return Stream<&CDBFaceRecognitionQueryInterface::QueuePersonIDList>(database, which, take);
}

CatalogResult CDatabaseRequestManager::StreamAllFolderPersonFaceAssetList(
    CAssetDatabase* database, const WhichFaces& which, const std::function<bool(CDBFolderPersonFaces&)>& take)
{
    return Stream<&CDBFaceRecognitionQueryInterface::QueueAllFolderPersonFaceAssetList>(database, which, take);
}

void CDatabaseRequestManager::AsyncGetAssetList(CAsyncDatabaseRequestManager& service, CAssetDatabase database,
    CDBSearchCriteria criteria, TakePiece take, Done done)
{
    service.Post([=]() mutable { done(StreamAssetList(&database, criteria, take)); });
}

void CDatabaseRequestManager::AsyncFullTextSearch(CAsyncDatabaseRequestManager& service, CAssetDatabase database,
    CDBQueryInterface::WordQuery query, TakePiece take, Done done)
{
    service.Post([=]() mutable { done(StreamFullTextSearch(&database, query, take)); });
}

void CDatabaseRequestManager::AsyncOptimizeDB(
    CAsyncDatabaseRequestManager& service, CAssetDatabase database, uint32_t flags, Report report, Done done)
{
    service.Post([=]() mutable { done(OptimizeDB(&database, flags, report)); });
}

void CDatabaseRequestManager::AsyncOptimizeWordTable(
    CAsyncDatabaseRequestManager& service, CAssetDatabase database, Report report, Done done)
{
    service.Post([=]() mutable { done(OptimizeWordTable(&database, report)); });
}
