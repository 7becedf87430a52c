#include "Common/Catalog/Browse/CDataManager.h"

#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Browse/CCatalogWriter.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Browse/OpenCatalog.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/Catalog/Model/CatalogNames.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CDevelopOutputController.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/FileTypes.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Model/TrashNotes.h"
#include "Common/Catalog/Requests/CatalogNotifications.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Catalog/Tables/CatalogRepair.h"
#include "Common/Metadata/KeptOriginals.h"
#include "Common/Platform/NamedLock.h"
#include "Common/Platform/Volumes.h"
#include "Common/Threads/WindowsThread.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

struct CDataManager::Helpers {
    Helpers(CDataManager& dataManager, CDatabaseAccess& database, CMetadataHandler&& fields)
        : folderRoots(database)
        , metadata(std::move(fields))
        , categories(dataManager, database)
        , collections(dataManager, database)
        , keywords(dataManager, database)
        , writer(dataManager)
    {
        UpdateFileTypes(database, metadata);
        CDiscFiles::Get().Update(database);
        volumes.Start([this, &dataManager, &database](const auto& arrived, const auto& removed) {
            folderRoots.Forget();
            CDiscFiles::Get().Update(database);
            for (const auto* changed : {&arrived, &removed})
                for (const orv::Volume& volume : *changed) // the next card may have files of the same names
                    dataManager.ForgetRecords(dataManager.GetEntryForPath(volume.mountPoint));
        });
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
constexpr auto RetryTime = 30s;      // for its disk
constexpr auto BusyRetryTime = 1s;   // for others to give it back

class CHostNotifications : public CNotificationHandlers {
public:
    void HandleNotification(const QString&, uint32_t changes) override
    {
        if (const auto& tell = BrowseHost().OnCatalogChanged)
            tell(changes);
    }
};

} // namespace

CDataManager::CDataManager(DataManagerInit init)
    : m_pEntryFactory(std::make_unique<CDirEntryFactory>(this))
    , m_pOriginals(std::make_unique<COriginalsController>(*this))
    , m_pDevelopOutput(std::make_unique<CDevelopOutputController>(*this))
    , m_catalogPath(std::move(init.catalogPath))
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
    const QString path = GetCatalogPath();
    if (path.isEmpty())
        return nullptr;
    // An attempt may take ten seconds: after the first that failed, the window leaves all others to other threads.
    if (orv::IsWindowsThread() && !GetConnectError().isEmpty())
        return nullptr;

    const std::lock_guard lock(m_opening);
    const auto isTooEarly = [this] { return std::chrono::steady_clock::now() < m_nextAttempt; };
    // A glance at a busy catalog takes no time; opening it would wait for the others, and all work with it. But a
    // glance mends the headers of cut tables, and nobody would hear what is lost: those are left to the repair.
    if (!m_pConnected && m_pDatabase && !isTooEarly() && FindCutTables(path).empty()
        && IsBusy(m_pDatabase->Ask(CDatabaseRequestManager::ProbeConnection)))
        m_nextAttempt = std::chrono::steady_clock::now() + BusyRetryTime;
    if (m_pConnected || isTooEarly()) {
        if (!m_pConnected && m_pDatabase)
            CCatalogAnswers::NoteMissing();
        return m_pConnected;
    }
    m_nextAttempt = std::chrono::steady_clock::time_point::max(); // open from now on, or refused for good

    m_pDatabase = std::make_unique<CDatabaseAccess>(path);
    // One program at a time makes or repairs a catalog; the others find it complete.
    orv::CNamedMutex opening(u"Catalog-%1"_s.arg(qHash(path), 0, 16));
    if (!opening.Lock(OpeningTimeout))
        qWarning("another program has been opening the catalog for long");
    const CCatalogAnswers answers;
    auto [opened, isNew, message] = OpenCatalog(*m_pDatabase);
    std::optional<CMetadataHandler> fields;
    if (opened == CatalogResult::Done) {
        answers.Forgive(); // a new one was asked before it was made
        fields.emplace(*m_pDatabase);
        if (fields->IsCutShort() && message.isEmpty() && !isNew) { // without them, scans would store less
            opened = CatalogResult::Busy;
            message = orv::Str(215046, "Another program is using the catalog, so nothing is");
        }
    }
    {
        const std::lock_guard guard(m_lock);
        m_connectError = message;
    }
    if (opened != CatalogResult::Done) {
        qWarning("the catalog can't be opened: %d", static_cast<int>(opened));
        if (IsBusy(opened)) { // others use it alone
            m_nextAttempt = std::chrono::steady_clock::now() + BusyRetryTime;
            CCatalogAnswers::NoteMissing();
            return nullptr;
        }
        if (opened == CatalogResult::CatalogNotFound) // its disk is away
            m_nextAttempt = std::chrono::steady_clock::now() + RetryTime;
        m_pDatabase.reset(); // people know, and work with what the files say
        return nullptr;
    }
    m_pHelpers = std::make_unique<Helpers>(*this, *m_pDatabase, std::move(*fields));
    m_pReady = m_pHelpers.get();
    m_pConnected = m_pDatabase.get(); // last: others may use all of it from now on
    if (const auto& exclude = BrowseHost().SetDefaultExcludedFolders; exclude && isNew)
        exclude(*this);
    return m_pConnected;
}

bool CDataManager::CreateDefaultCatalog()
{
    const std::lock_guard lock(m_opening);
    const auto& getFolder = BrowseHost().GetDefaultCatalogFolder;
    if (m_pConnected || !getFolder)
        return false;
    const QString path = GetFreeCatalogPath(getFolder());
    {
        const std::lock_guard guard(m_lock);
        m_catalogPath = path;
        m_connectError.clear();
    }
    m_nextAttempt = {};
    m_pDatabase.reset(); // the old one may be busy
    if (!GetDatabase())
        return false;
    if (const auto& tell = BrowseHost().SetCatalogPath)
        tell(path);
    return true;
}

QString CDataManager::GetCatalogPath() const
{
    const std::lock_guard lock(m_lock);
    return m_catalogPath;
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

void CDataManager::SetFaceWork(std::shared_ptr<IFaceWork> work)
{
    const std::lock_guard lock(m_lock);
    m_faceWork = std::move(work);
}

std::shared_ptr<IFaceWork> CDataManager::GetFaceWork() const
{
    const std::lock_guard lock(m_lock);
    return m_faceWork;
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
    if (!database || database->Insist(CDatabaseRequestManager::GetFolderInfo, folderId, folder) != CatalogResult::Done
        || database->Insist(CDatabaseRequestManager::GetFolderPath, folderId, path) != CatalogResult::Done)
        return {};
    return GetEntryForPlace(folder.FOLD_RT_ID, path);
}

DirEntryRefCountPtr CDataManager::GetEntryForPlace(int64_t rootId, const QString& storedPath)
{
    CFolderRoots* const roots = GetFolderRoots();
    if (!roots)
        return {};
    const QString onDisk = roots->GetFolderPath(rootId, storedPath);
    return onDisk.isEmpty() ? COfflineFolder::GetEntry(*this, roots->GetRoot(rootId), storedPath)
                            : GetEntryForPath(onDisk);
}

// ---- what happened on the disks

void CDataManager::EntryRenamed(const DirEntryRefCountPtr& entry, const QString& newPath, RenamedBy who)
{
    const QString oldPath = entry->GetPath();
    if (who == RenamedBy::Others && !entry->IsFolder() && !entry->IsLink())
        FollowPicture(oldPath, newPath,
            !GetDatabase() || entry->IsImageEdited(LoadMode::Catalog) || entry->IsDeveloped(LoadMode::Catalog));
    orv::CArchives::Get().OnRenamed(oldPath, newPath);
    if (const auto info = orv::GetFileInfo(newPath))
        static_cast<CDirEntry&>(*entry).SetFileInfo(*info);
    const bool hasRecords = !entry->IsLink(); // a link answers with those of what it leads to
    int64_t assetID = hasRecords ? entry->GetAssetID(LoadMode::Catalog) : 0;
    const QString note
        = hasRecords && assetID == 0 && GetDatabase() && !entry->IsFolder() ? TrashNotes::FindFor(*entry) : QString();
    const auto folder = hasRecords ? entry->GetFolder() : nullptr;
    if (folder && IsBackupFolderName(entry->GetName())) // kept out by its name alone: from now on by a record
        entry->GetCatalogFolderID(true);
    const auto oldPlace = folder && GetFolderRoots() ? GetFolderRoots()->FindPlace(oldPath, false) : std::nullopt;
    if (!m_pEntryFactory->RenameEntry(entry, newPath))
        return;

    if (!note.isEmpty())
        TrashNotes::Follow(note, *entry);
    // The old place is asked now, and not before: somebody may have rated its pictures until a moment ago.
    if (folder)
        folder->ForgetRecord();
    if (const int64_t folderID = oldPlace ? FindFolderRecord(oldPlace->rootID, oldPlace->path) : 0)
        MoveFolderRecord(entry, folderID, who);
    if (hasRecords && assetID == 0)
        assetID = entry->GetAssetID(LoadMode::Loaded);
    if (assetID != 0 && entry->GetParent()->IsExcluded()) {
        GetDatabase()->Do(CDatabaseRequestManager::DeleteAsset, assetID);
        entry->ForgetRecord();
    } else if (assetID != 0 && !MoveRecord(assetID, *entry)) {
        qWarning("a moved picture keeps its old place in the catalog until the next scan");
    } else if (assetID != 0 && who == RenamedBy::Others && !entry->IsFolder()) {
        NoteRename(oldPath, newPath, assetID);
    }
    if (const auto& tell = BrowseHost().OnDirEntryRenamed)
        tell(entry, oldPath);
}

int64_t CDataManager::FindFolderRecord(int64_t rootID, const QString& storedPath)
{
    bool added = false;
    CDBFolderRec record;
    const CatalogResult found = GetDatabase()->Insist(
        CDatabaseRequestManager::GetFolderInfoForPath, rootID, storedPath, MissingFolders::StayAway, added, record);
    return found == CatalogResult::Done ? record.FOLDER_ID : 0;
}

void CDataManager::MoveFolderRecord(const DirEntryRefCountPtr& folder, int64_t id, RenamedBy who)
{
    folder->GetFolder()->ForgetRecord();
    if (const int64_t there = folder->GetCatalogFolderID(false); who == RenamedBy::Others && there != 0) {
        if (there != id)
            ForgetRecords(folder); // scans bring the records over one by one
        return;
    }
    const auto place = GetFolderRoots()->FindPlace(folder->GetPath(), true);
    if (place
        && GetDatabase()->Insist(CDatabaseRequestManager::RebindFolder, id, place->rootID, place->path)
            == CatalogResult::Done) {
        folder->GetFolder()->ForgetRecord();
    } else {
        qWarning("a moved folder keeps its old place in the catalog until the next scan");
        ForgetRecords(folder);
    }
}

void CDataManager::RemoveEntry(const DirEntryRefCountPtr& entry, bool fromCatalogToo)
{
    using Request = CDatabaseRequestManager;
    if (CDatabaseAccess* const database = fromCatalogToo && !entry->IsLink() ? GetDatabase() : nullptr) {
        const int64_t folderID = entry->GetCatalogFolderID(false), assetID = entry->GetAssetID(LoadMode::Catalog);
        if ((folderID != 0 && database->Insist(Request::DeleteFolder, folderID, true) != CatalogResult::Done)
            || (assetID != 0 && database->Insist(Request::DeleteAsset, assetID) != CatalogResult::Done))
            qWarning("the record of a deleted file stays as an orphan");
    }
    m_pEntryFactory->RemoveEntry(entry);
}

void CDataManager::ForgetRecords(const DirEntryRefCountPtr& folder)
{
    folder->ForgetRecord();
    for (const DirEntryRefCountPtr& entry : m_pEntryFactory->FindEntriesBelow(folder))
        entry->ForgetRecord();
}
