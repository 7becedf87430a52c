#include "Common/Catalog/Folders/COfflineFolder.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <cerrno>

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;

namespace {

DirEntryRefCountPtr GetChild(const DirEntryRefCountPtr& folder, const QString& name, orv::FileKind kind)
{
    DirEntryRefCountPtr child = folder->GetDataManager()->GetEntryFactory().GetChildEntry(folder, name);
    if (child)
        static_cast<CDirEntry&>(*child).SetFileKind(kind, false);
    return child;
}

const QString s_unmounted = u"<Unmounted ["_s;

// ".../Holidays <Unmounted [7]>/2019/Rome", ".../Rome 2019/Forum": the volume, and the path on it.
std::pair<QString, QString> SplitPath(const IDirEntry& entry)
{
    const QString path = entry.GetPath().mid(orv::GetDiscsFolder().size() + 1);
    return {path.section(u'/', 0, 0), path.section(u'/', 1)};
}

int64_t GetRootID(const QString& volume)
{
    return volume.section(s_unmounted, -1).section(u']', 0, 0).toLongLong();
}

// Everything of it is in the container, so the catalog has nothing to lose but the disc.
bool DeleteDisc(const CDatabaseAccess& database, const CDBFolderRootRec& disc)
{
    CDBFolderRec top;
    bool added = false;
    return database.Insist(
               Request::GetFolderInfoForPath, disc.FOLD_RT_ID, QString(), MissingFolders::StayAway, added, top)
        == CatalogResult::Done
        && (top.FOLDER_ID == 0 || database.Insist(Request::DeleteFolder, top.FOLDER_ID, true) == CatalogResult::Done)
        && database.Insist(Request::DeleteFolderRoot, disc.FOLD_RT_ID) == CatalogResult::Done;
}

} // namespace

DirEntryRefCountPtr COfflineFolder::GetEntry(
    CDataManager& dataManager, const CDBFolderRootRec& root, const QString& storedPath)
{
    const QString label = QString(root.VOL_NAME).replace(u'/', u' ');
    const QString name = root.ROOT_TYPE == PhotoDiscRootType
        ? root.NAME
        : (label + u" <Unmounted [%1]>"_s.arg(root.FOLD_RT_ID)).trimmed();
    DirEntryRefCountPtr folder
        = GetChild(dataManager.GetSpecialEntry(EntryKind::OfflineContainer), name, orv::FileKind::Folder);
    for (const QString& below : orv::FromStoredPath(storedPath).split(u'/', Qt::SkipEmptyParts))
        folder = GetChild(folder, below, orv::FileKind::Folder);
    return folder;
}

std::optional<CFolderRoots::Place> COfflineFolder::FindPlace(const IDirEntry& folder, bool)
{
    const auto [volume, below] = SplitPath(folder);
    const auto disc = CDiscFiles::Get().Find(volume);
    const int64_t rootID = disc ? disc->FOLD_RT_ID : GetRootID(volume);
    if (rootID == 0)
        return {};
    return CFolderRoots::Place{rootID, below.isEmpty() ? below : orv::ToStoredPath(below + u'/')};
}

QString COfflineFolder::FindVolumeName(const IDirEntry& entry)
{
    const QString volume = SplitPath(entry).first, label = volume.section(s_unmounted, 0, -2).trimmed();
    CFolderRoots* const roots = entry.GetDataManager()->GetFolderRoots();
    return label.isEmpty() && roots ? orv::GetFileNamePart(roots->GetRoot(GetRootID(volume)).NAME) : label;
}

QString COfflineFolder::FindMountedPath(const IDirEntry& entry)
{
    const auto [volume, below] = SplitPath(entry);
    CFolderRoots* const roots = entry.GetDataManager()->GetFolderRoots();
    const int64_t rootID = GetRootID(volume);
    return roots && rootID != 0 ? roots->GetFolderPath(rootID, orv::ToStoredPath(below)) : QString();
}

// GetFolderRecord wouldn't tell whether the catalog lacks the folder or doesn't answer.
CatalogResult COfflineFolder::AddFolders(const DirEntryRefCountPtr& folder, CDirRefTable& children, int64_t& folderID)
{
    const CDatabaseAccess* const database = m_pDataManager->GetDatabase();
    if (!database)
        return CatalogResult::Done;
    const auto place = FindPlace(*folder, false);
    if (!place)
        return CatalogResult::NotFound;
    bool added = false;
    CollectionClass<CDBFolderRec> folders;
    CatalogResult found = database->Insist(
        Request::GetFolderIDForPath, place->rootID, place->path, MissingFolders::StayAway, added, folderID);
    if (found == CatalogResult::Done)
        found = database->Insist(Request::GetChildList, folderID, folders);
    if (found != CatalogResult::Done)
        return found;
    for (const CDBFolderRec& child : folders)
        if (child.IS_EXCLUDE != TriState::Yes)
            children.Add(GetChild(folder, orv::FromStoredPath(child.NAME), orv::FileKind::Folder));
    return found;
}

bool COfflineFolder::EnumerateEntries(
    const DirEntryRefCountPtr& folder, CDirRefTable& children, const ListingProgress& progress, QString* error)
{
    int64_t id = 0;
    CollectionClass<CDBAssetRec> assets;
    CatalogResult found = AddFolders(folder, children, id);
    if (found == CatalogResult::Done && id != 0)
        found = m_pDataManager->GetDatabase()->Insist(Request::GetAssetListByFolder, id, false, assets);
    if (found != CatalogResult::Done) {
        if (error && found != CatalogResult::NotFound)
            *error = orv::Str(29726, "MirellDesk couldn't connect to the catalog.");
        return false;
    }
    for (const CDBAssetRec& asset : assets)
        if (const DirEntryRefCountPtr file = GetChild(folder, asset.NAME, orv::FileKind::File)) {
            file->MergeRecord(asset);
            children.Add(file);
        }
    return !progress || progress(children);
}

bool COfflineFolder::HasChildren(const IDirEntry& folder, bool, bool)
{
    CDirRefTable folders;
    int64_t id = 0;
    const CatalogResult found = AddFolders(DirEntryRefCountPtr(const_cast<IDirEntry*>(&folder)), folders, id);
    return !folders.IsEmpty() || IsBusy(found); // then opening it tells
}

// ---- the container

CatalogResult COfflineContainer::AddFolders(const DirEntryRefCountPtr&, CDirRefTable& children, int64_t&)
{
    const CDatabaseAccess* const database = m_pDataManager->GetDatabase();
    CDBFolderRootList roots;
    if (!database)
        return CatalogResult::Done;
    if (const CatalogResult found = database->Insist(Request::GetFolderRootList, roots); found != CatalogResult::Done)
        return found;
    for (const CDBFolderRootRec& root : roots)
        if (m_pDataManager->GetFolderRoots()->GetFolderPath(root.FOLD_RT_ID, {}).isEmpty())
            children.Add(GetEntry(*m_pDataManager, root, {}));
    return CatalogResult::Done;
}

EntryCapabilities COfflineContainer::GetCapabilities(const IDirEntry& child) const
{
    const bool isDisc = CPhotoDisc::IsPhotoDiscRoot(child);
    return {.canDelete = isDisc, .canRename = isDisc, .canCopy = isDisc};
}

orv::Result<> COfflineContainer::ChangeChildren(
    const IDirEntry& folder, std::span<const orv::ContainedChange> changes, const ChangeProgress& progress)
{
    CDatabaseAccess* const database = m_pDataManager->GetDatabase();
    if (!database)
        return CVirtualFolder::ChangeChildren(folder, changes, progress);
    uint64_t done = 0;
    for (const orv::ContainedChange& change : changes) {
        auto disc = CDiscFiles::Get().Find(change.name);
        const bool removes = change.kind == orv::ContainedChange::Kind::Remove;
        if (!disc || (!removes && change.kind != orv::ContainedChange::Kind::Rename))
            return CVirtualFolder::ChangeChildren(folder, changes, progress);
        if (progress && !progress(done++, changes.size()))
            return orv::Failure("cancelled", ECANCELED);
        // No disk knows of the other one while it isn't in a drive.
        if (const auto other = removes ? std::nullopt : CDiscFiles::Get().Find(change.newName);
            other && other->FOLD_RT_ID != disc->FOLD_RT_ID)
            return orv::Failure(orv::Str(227725, "Another disc is called “%1”. Choose another name.")
                                    .arg(orv::ToDisplayName(change.newName))
                                    .toStdString(),
                0);
        disc->NAME = disc->SYS_PATH = change.newName;
        const bool changed = removes ? DeleteDisc(*database, *disc)
                                     : database->Insist(Request::EditFolderRoot, *disc) == CatalogResult::Done;
        CDiscFiles::Get().Update(*database);
        if (const auto entry = m_pDataManager->GetEntryForPath(CDiscFiles::GetPath(change.name)))
            m_pDataManager->ForgetRecords(entry);
        if (!changed)
            return orv::Failure(
                orv::Str(227701, "The catalog didn't take the change. Try again later.").toStdString(), 0);
    }
    return {};
}

// ---- photo discs

bool CPhotoDisc::IsPhotoDiscRoot(const IDirEntry& entry)
{
    const DirEntryRefCountPtr parent = entry.GetParent();
    return parent && parent->GetKind() == EntryKind::OfflineContainer
        && CDiscFiles::Get().Find(entry.GetName()).has_value();
}

bool IsAway(const IDirEntry& entry)
{
    return entry.IsOnUnmountedVolume() && CDiscFiles::Get().FindOnDisk(entry.GetPath()).isEmpty();
}
