#include "Common/Catalog/Browse/CDataManager.h"

#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Browse/CCatalogWriter.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Model/CatalogNames.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/FileTypes.h"
#include "Common/Catalog/Requests/CatalogNotifications.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Platform/NamedLock.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

struct CDataManager::Helpers {
    Helpers(CDataManager& dataManager, CDatabaseAccess& database)
        : folderRoots(database)
        , metadata(database)
        , categories(dataManager, database)
        , collections(dataManager, database)
        , keywords(dataManager, database)
        , writer(dataManager)
    {
        UpdateFileTypes(database, metadata);
        volumes.Start([this](const auto&, const auto&) { folderRoots.Forget(); });
    }

    CFolderRoots folderRoots;
    CMetadataHandler metadata;
    CCategoryHelper categories;
    CCollectionHelper collections;
    CKeywordHelper keywords;
    CCatalogWriter writer; // these two use the others
    orv::CVolumeWatch volumes;
};

namespace {

constexpr auto OpeningTimeout = 60s; // a repair may take long

class CHostNotifications : public CNotificationHandlers {
public:
    void HandleNotification(const QString&, uint32_t changes) override
    {
        if (const auto& tell = BrowseHost().OnCatalogChanged)
            tell(changes);
    }
};

int GetErrorText(DescriptorState state)
{
    switch (state) {
    case DescriptorState::OtherProgram:
        return 18322;
    case DescriptorState::Older:
    case DescriptorState::Newer:
        return 18323;
    default:
        return 18324;
    }
}

} // namespace

CDataManager::CDataManager(DataManagerInit init)
    : m_init(std::move(init))
    , m_pEntryFactory(std::make_unique<CDirEntryFactory>(this))
    , m_pOriginals(std::make_unique<COriginalsController>(*this))
{
    static CHostNotifications notifications;
    SetNotificationHandlers(&notifications);
    InstallCatalogNames();
    CConnectionManager::Get().Start();
}

CDataManager::~CDataManager()
{
    m_pHelpers.reset(); // the writer finishes first
    CConnectionManager::Get().Stop();
}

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
    if (m_pDatabase) // open, or refused for good
        return m_pConnected;

    m_pDatabase = std::make_unique<CDatabaseAccess>(m_init.catalogPath);
    // One program at a time makes or repairs a catalog; the others find it complete.
    orv::CNamedMutex opening(u"Catalog-%1"_s.arg(qHash(m_init.catalogPath), 0, 16));
    if (!opening.Lock(OpeningTimeout))
        qWarning("another program has been opening the catalog for long");
    const DescriptorState descriptor = CheckCatalogDescriptor(m_init.catalogPath);
    bool isNew = false;
    if (descriptor != DescriptorState::Ours || !OpenOrCreate(isNew)) {
        m_connectError = orv::Str(GetErrorText(descriptor)).arg(GetDescriptorPath(m_init.catalogPath));
        return nullptr;
    }
    m_pHelpers = std::make_unique<Helpers>(*this, *m_pDatabase);
    m_pReady = m_pHelpers.get();
    m_pConnected = m_pDatabase.get(); // last: others may use all of it from now on
    if (const auto& exclude = BrowseHost().SetDefaultExcludedFolders; exclude && isNew)
        exclude(*this);
    return m_pConnected;
}

bool CDataManager::OpenOrCreate(bool& isNew) const
{
    using Request = CDatabaseRequestManager;
    CatalogResult result
        = m_pDatabase->Ask([](CAssetDatabase* database) { return Request::ProbeConnection(database); });
    if (result == CatalogResult::CatalogNotFound) {
        result = m_pDatabase->Ask([](CAssetDatabase* database) { return Request::CreateCatalog(database); });
        isNew = result == CatalogResult::Done;
    }
    if (result != CatalogResult::Done && result != CatalogResult::CatalogAlreadyThere) {
        qWarning("the catalog can't be opened: %d", static_cast<int>(result));
        return false;
    }
    return true;
}

CDataManager::Helpers* CDataManager::GetHelpers()
{
    return GetDatabase() ? m_pReady.load() : nullptr;
}

CFolderRoots* CDataManager::GetFolderRoots()
{
    Helpers* const helpers = GetHelpers();
    return helpers ? &helpers->folderRoots : nullptr;
}

CMetadataHandler* CDataManager::GetMetadataHandler()
{
    Helpers* const helpers = GetHelpers();
    return helpers ? &helpers->metadata : nullptr;
}

CCategoryHelper* CDataManager::GetCategoryHelper()
{
    Helpers* const helpers = GetHelpers();
    return helpers ? &helpers->categories : nullptr;
}

CCollectionHelper* CDataManager::GetCollectionHelper()
{
    Helpers* const helpers = GetHelpers();
    return helpers ? &helpers->collections : nullptr;
}

CKeywordHelper* CDataManager::GetKeywordHelper()
{
    Helpers* const helpers = GetHelpers();
    return helpers ? &helpers->keywords : nullptr;
}

CCatalogWriter* CDataManager::GetCatalogWriter()
{
    Helpers* const helpers = GetHelpers();
    return helpers ? &helpers->writer : nullptr;
}

const CMetadataFieldDefn& CDataManager::GetFieldDefinition(int field) const
{
    const Helpers* const helpers = m_pReady;
    return helpers ? helpers->metadata.GetFieldDefinition(field) : CMetadataFieldDefn::GetBuiltIn(field);
}

QString CDataManager::GetConnectError() const
{
    const std::lock_guard lock(m_lock);
    return m_connectError;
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
    const QString onDisk = GetFolderRoots()->GetFolderPath(folder.FOLD_RT_ID, path);
    return onDisk.isEmpty() ? DirEntryRefCountPtr() : GetEntryForPath(onDisk);
}

void CDataManager::EntryRenamed(const DirEntryRefCountPtr& entry, const QString& newPath)
{
    const QString oldPath = entry->GetPath();
    const bool isFolder = entry->IsFolder() && !entry->IsLink();
    const int64_t id = isFolder ? entry->GetCatalogFolderID(false) : entry->GetAssetID(LoadMode::Catalog);
    if (!m_pEntryFactory->RenameEntry(entry, newPath))
        return;
    if (id != 0)
        MoveRecord(entry, id);
    if (const auto& tell = BrowseHost().OnDirEntryRenamed)
        tell(entry, oldPath);
}

void CDataManager::MoveRecord(const DirEntryRefCountPtr& entry, int64_t id)
{
    using Request = CDatabaseRequestManager;
    CDatabaseAccess& database = *GetDatabase();
    if (const auto folder = entry->GetFolder(); folder && !entry->IsLink()) {
        if (const auto place = GetFolderRoots()->FindPlace(entry->GetPath(), true))
            if (!database.Do(Request::RebindFolder, id, place->rootID, place->path))
                qWarning("a moved folder kept its old place in the catalog");
        folder->ForgetRecord();
        return;
    }

    const int64_t folderID = entry->IsExcluded() ? 0 : entry->GetFolderID(true);
    if (folderID == 0) {
        database.Do(Request::DeleteAsset, id);
        return;
    }
    if (int64_t replaced = 0; database.Do(Request::GetAssetID, folderID, entry->GetName(), replaced) && replaced != id)
        database.Do(Request::DeleteAsset, replaced);
    std::vector<CDBAssetRec> records(1);
    records[0].ASSET_ID = id;
    records[0].NAME = entry->GetName();
    records[0].ChangedFields = AssetField::NAME;
    int32_t missing = 0;
    if (!database.Do(Request::SetAssetFolder, id, folderID)
        || !database.Do(Request::UpdateAssets, records, false, false, missing))
        qWarning("a moved picture kept its old place in the catalog");
}

void CDataManager::RemoveEntry(const DirEntryRefCountPtr& entry, bool fromCatalogToo)
{
    if (CDatabaseAccess* const database = fromCatalogToo ? GetDatabase() : nullptr) {
        const bool isFolder = entry->IsFolder() && !entry->IsLink();
        if (const int64_t folderID = isFolder ? entry->GetCatalogFolderID(false) : 0)
            database->Do(CDatabaseRequestManager::DeleteFolder, folderID, true);
        if (const int64_t assetID = entry->GetAssetID(LoadMode::Catalog))
            database->Do(CDatabaseRequestManager::DeleteAsset, assetID);
    }
    m_pEntryFactory->RemoveEntry(entry);
}
