#include "Common/Catalog/Folders/CVirtualFolder.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <cerrno>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

std::mutex s_busyLock;
std::map<QString, Clock::time_point> s_busy; // when each catalog last told nothing of a folder

void NoteBusy(const CDataManager& dataManager)
{
    const std::lock_guard lock(s_busyLock);
    s_busy[dataManager.GetCatalogPath()] = Clock::now();
}

bool WasJustBusy(const CDataManager& dataManager, Clock::duration time)
{
    const std::lock_guard lock(s_busyLock);
    const auto last = s_busy.find(dataManager.GetCatalogPath());
    return last != s_busy.end() && Clock::now() - last->second < time;
}

} // namespace

CVirtualFolder::CVirtualFolder(CDataManager* dataManager, FolderKind kind)
    : m_pDataManager(dataManager)
    , m_kind(kind)
{
}

CVirtualFolder::~CVirtualFolder() = default;

bool CVirtualFolder::HasChildren(const IDirEntry&, bool, bool)
{
    return false;
}

bool CVirtualFolder::CanCreateFiles(const IDirEntry&, QString*)
{
    return false;
}

bool CVirtualFolder::CanCreateFolders(const IDirEntry&, QString*)
{
    return false;
}

DirEntryRefCountPtr CVirtualFolder::CreateFolder(const DirEntryRefCountPtr&, const QString&, QString*)
{
    return {};
}

QString CVirtualFolder::GetChildPath(const IDirEntry& folder, const QString& name)
{
    return orv::PathCombine(folder.GetPath(), name);
}

orv::Result<> CVirtualFolder::ChangeChildren(
    const IDirEntry&, std::span<const orv::ContainedChange>, const ChangeProgress&)
{
    return orv::Failure("nothing can be changed in this kind of folder", ENOTSUP);
}

EntryCapabilities CVirtualFolder::GetCapabilities(const IDirEntry&) const
{
    return {};
}

// ---- what the catalog knows of the folder

CDBFolderRec CVirtualFolder::GetFolderRecord(const IDirEntry& folder, bool create)
{
    if (!m_pDataManager->GetDatabase() || m_kind == FolderKind::PrivateRoot || m_kind == FolderKind::PrivateArchive)
        return {};
    std::unique_lock lock(m_lock);
    while (true) {
        if (m_record.FOLDER_ID != 0)
            return m_record;
        // Who has just waited in vain has done so for the folders above this one, too: they may be known.
        if (!create && (CReadWhileWanted::IsOver() || WasJustBusy(*m_pDataManager, 100ms))) {
            CCatalogAnswers::NoteMissing();
            return {};
        }
        // Files ask for their folder one by one: a missing one is looked for again after a while only.
        if (!create && Clock::now() - m_looked < 2s)
            return {};
        const int forgotten = m_forgotten;
        lock.unlock();
        const QString path = folder.GetPath();
        const CCatalogAnswers answers;
        const CDBFolderRec record = ReadFolderRecord(folder, create);
        const bool hasMoved = folder.GetPath() != path;
        lock.lock();
        if (hasMoved || forgotten != m_forgotten)
            continue;
        if (record.FOLDER_ID != 0) // else another thread may have added it meanwhile
            m_record = record;
        else if (answers.AreComplete())
            m_looked = Clock::now();
        // A full disk refuses what is to be added, but answers; and others still wait when this one has given up.
        else if (!create && !CReadWhileWanted::IsOver())
            NoteBusy(*m_pDataManager);
        return m_record;
    }
}

CDBFolderRec CVirtualFolder::ReadFolderRecord(const IDirEntry& folder, bool create)
{
    const auto place = FindPlace(folder, create);
    if (!place)
        return {};
    const MissingFolders missing = !create   ? MissingFolders::StayAway
        : CVirtualFolder::IsExcluded(folder) ? MissingFolders::AreAddedExcluded
                                             : MissingFolders::AreAdded;
    if (missing == MissingFolders::AreAddedExcluded)
        folder.GetFolderID(true); // those above it needn't be excluded
    bool added = false;
    CDBFolderRec record;
    const CDatabaseAccess& database = *m_pDataManager->GetDatabase();
    const auto& find = CDatabaseRequestManager::GetFolderInfoForPath;
    const bool waits = create || !WasJustBusy(*m_pDataManager, 1s); // else the next files would, one by one
    const CatalogResult found = waits ? database.Insist(find, place->rootID, place->path, missing, added, record)
                                      : database.Ask(find, place->rootID, place->path, missing, added, record);
    CCatalogAnswers::Note(found);
    return found == CatalogResult::Done ? record : CDBFolderRec();
}

std::optional<CFolderRoots::Place> CVirtualFolder::FindPlace(const IDirEntry& folder, bool create)
{
    return m_pDataManager->GetFolderRoots()->FindPlace(folder.GetPath(), create);
}

orv::VolumeType CVirtualFolder::GetVolumeType(const IDirEntry& folder)
{
    std::unique_lock lock(m_lock);
    if (m_volumeType)
        return *m_volumeType;
    lock.unlock();
    const auto volume = m_kind == FolderKind::FileSystem ? orv::FindVolume(folder.GetPath()) : std::nullopt;
    lock.lock();
    return *(m_volumeType = volume ? volume->type : orv::VolumeType::Local);
}

void CVirtualFolder::ForgetRecord()
{
    const std::lock_guard lock(m_lock);
    m_record = {};
    m_looked = {};
    m_volumeType.reset();
    ++m_forgotten;
}

bool CVirtualFolder::IsExcluded(const IDirEntry& folder)
{
    if (IsSpecialFolderName(folder.GetName()))
        return true;
    if (const CDBFolderRec record = GetFolderRecord(folder, false); record.FOLDER_ID != 0)
        return record.IS_EXCLUDE == TriState::Yes;
    if (IsBackupFolderName(folder.GetName())) // else people would find all their pictures twice
        return true;
    const DirEntryRefCountPtr parent = folder.GetParent();
    const auto above = parent ? parent->GetFolder() : nullptr;
    return above && above->CVirtualFolder::IsExcluded(*parent);
}

bool CVirtualFolder::SetExclusionState(const IDirEntry& folder, bool excluded)
{
    const CDBFolderRec record = GetFolderRecord(folder, true);
    CDatabaseAccess* const database = m_pDataManager->GetDatabase();
    if (record.FOLDER_ID == 0
        || !database->Do(CDatabaseRequestManager::SetFolderExclusionState, record.FOLDER_ID, excluded))
        return false;
    const std::lock_guard lock(m_lock);
    ++m_forgotten;
    m_record.IS_EXCLUDE = ToTriState(excluded);
    return true;
}

FolderSortOrder CVirtualFolder::GetSortOrder(const IDirEntry& folder)
{
    const CDBFolderRec record = GetFolderRecord(folder, false);
    return record.SORT < 2 ? FolderSortOrder() : FolderSortOrder{record.SORT, record.ISSORTREV == TriState::Yes};
}

bool CVirtualFolder::SetSortOrder(const IDirEntry& folder, FolderSortOrder order)
{
    const int64_t folderID = GetFolderRecord(folder, true).FOLDER_ID;
    CDatabaseAccess* const database = m_pDataManager->GetDatabase();
    CDBFolderRec record;
    if (folderID == 0 || !database->Do(CDatabaseRequestManager::GetFolderInfo, folderID, record))
        return false;
    record.SORT = std::max(order.column, 0);
    record.ISSORTREV = ToTriState(order.reversed);
    if (!database->Do(CDatabaseRequestManager::EditFolder, record))
        return false;
    const std::lock_guard lock(m_lock);
    ++m_forgotten; // others may have read the old order and not kept it yet
    if (m_record.FOLDER_ID == folderID)
        m_record = record;
    return true;
}
