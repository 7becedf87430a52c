#include "Common/Catalog/Browse/CDataManager.h"

#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Utils/ResourceLibrary.h"

CDataManager::CDataManager(DataManagerInit init)
    : m_init(std::move(init))
    , m_pEntryFactory(std::make_unique<CDirEntryFactory>(this))
{
}

CDataManager::~CDataManager() = default;

bool CDataManager::ConnectCatalog()
{
    return GetDatabase();
}

bool CDataManager::IsConnected() const
{
    return m_pConnected;
}

CDatabaseAccess* CDataManager::GetDatabase()
{
    if (CDatabaseAccess* const connected = m_pConnected)
        return connected;
    if (m_init.catalogPath.isEmpty())
        return nullptr;

    const std::lock_guard lock(m_lock);
    if (m_pConnected || m_failure)
        return m_pConnected;

    const auto& host = BrowseHost();
    if (host.PrepareCatalogNotifications && !host.PrepareCatalogNotifications()) {
        m_failure = CatalogResult::Cancelled;
        return nullptr;
    }
    m_pDatabase = std::make_unique<CDatabaseAccess>(m_init.catalogPath);
    CatalogResult result
        = m_pDatabase->Ask([](CAssetDatabase* database) { return CDatabaseRequestManager::ProbeConnection(database); });
    if (result == CatalogResult::CatalogNotFound)
        result = m_pDatabase->Ask(
            [](CAssetDatabase* database) { return CDatabaseRequestManager::CreateCatalog(database); });
    if (result != CatalogResult::Done && result != CatalogResult::CatalogAlreadyThere) {
        m_failure = result;
        return nullptr;
    }
    m_pFolderRoots = std::make_unique<CFolderRoots>(*m_pDatabase);
    m_pConnected = m_pDatabase.get();
    if (host.SetDefaultExcludedFolders)
        host.SetDefaultExcludedFolders(*this);
    return m_pConnected;
}

CFolderRoots* CDataManager::GetFolderRoots()
{
    return GetDatabase() ? m_pFolderRoots.get() : nullptr;
}

QString CDataManager::GetConnectError() const
{
    const std::lock_guard lock(m_lock);
    if (!m_failure)
        return {};
    const bool otherVersion = m_failure == CatalogResult::CatalogTooOld || m_failure == CatalogResult::CatalogTooNew;
    return orv::Str(otherVersion ? 18323 : 18324).arg(m_init.catalogPath);
}

DirEntryRefCountPtr CDataManager::GetEntryForPath(const QString& path)
{
    return m_pEntryFactory->GetEntryForPath(path);
}

DirEntryRefCountPtr CDataManager::GetSpecialEntry(EntryKind kind)
{
    return m_pEntryFactory->GetSpecialEntry(kind);
}

DirEntryRefCountPtr CDataManager::GetEntryForFolderId(int64_t folderId)
{
    CDatabaseAccess* const database = GetDatabase();
    CDBFolderRec folder;
    QString path;
    if (!database || !database->Do(CDatabaseRequestManager::GetFolderInfo, folderId, folder)
        || !database->Do(CDatabaseRequestManager::GetFolderPath, folderId, path))
        return {};
    const QString onDisk = m_pFolderRoots->GetFolderPath(folder.FOLD_RT_ID, path);
    return onDisk.isEmpty() ? DirEntryRefCountPtr() : GetEntryForPath(onDisk);
}

void CDataManager::EntryRenamed(const DirEntryRefCountPtr& entry, const QString& newPath)
{
    const QString oldPath = entry->GetPath();
    if (!m_pEntryFactory->RenameEntry(entry, newPath))
        return;
    if (const auto& tell = BrowseHost().OnDirEntryRenamed)
        tell(entry, oldPath);
}

void CDataManager::RemoveEntry(const DirEntryRefCountPtr& entry, bool fromCatalogToo)
{
    if (CDatabaseAccess* const database = fromCatalogToo ? GetDatabase() : nullptr) {
        if (entry->IsFolder()) {
            if (const int64_t id = entry->GetCatalogFolderID(false))
                database->Do(CDatabaseRequestManager::DeleteFolder, id, true);
        } else if (const int64_t id = entry->GetAssetID(LoadMode::Catalog)) {
            database->Do(CDatabaseRequestManager::DeleteAsset, id);
        }
    }
    m_pEntryFactory->RemoveEntry(entry);
    if (const auto& tell = BrowseHost().OnDirEntriesDeleted)
        tell(CDirRefTable({entry}));
}
