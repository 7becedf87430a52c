#include "Common/Catalog/Folders/COfflineFolder.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/FileName.h"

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

} // namespace

DirEntryRefCountPtr COfflineFolder::GetEntry(
    CDataManager& dataManager, const CDBFolderRootRec& root, const QString& storedPath)
{
    const QString label = QString(root.VOL_NAME).replace(u'/', u' ');
    DirEntryRefCountPtr folder = GetChild(dataManager.GetSpecialEntry(EntryKind::OfflineContainer),
        (label + u" <Unmounted [%1]>"_s.arg(root.FOLD_RT_ID)).trimmed(), orv::FileKind::Folder);
    for (const QString& name : orv::FromStoredPath(storedPath).split(u'/', Qt::SkipEmptyParts))
        folder = GetChild(folder, name, orv::FileKind::Folder);
    return folder;
}

std::optional<CFolderRoots::Place> COfflineFolder::FindPlace(const IDirEntry& folder, bool)
{
    const QString path = folder.GetPath(); // "/Holidays <Unmounted [7]>/2019/Rome"
    const QString volume = path.section(u'/', 1, 1), below = path.section(u'/', 2);
    const int64_t rootID = volume.section(u'[', -1).section(u']', 0, 0).toLongLong();
    if (rootID == 0)
        return {};
    return CFolderRoots::Place{rootID, below.isEmpty() ? below : orv::ToStoredPath(below + u'/')};
}

bool COfflineFolder::AddFolders(const DirEntryRefCountPtr& folder, CDirRefTable& children)
{
    const CDatabaseAccess* const database = m_pDataManager->GetDatabase();
    if (!database)
        return true;
    if (folder->GetKind() == EntryKind::OfflineContainer) {
        CDBFolderRootList roots;
        if (!database->Do(Request::GetFolderRootList, roots))
            return false;
        for (const CDBFolderRootRec& root : roots)
            if (m_pDataManager->GetFolderRoots()->GetFolderPath(root.FOLD_RT_ID, {}).isEmpty())
                children.Add(GetEntry(*m_pDataManager, root, {}));
        return true;
    }
    CollectionClass<CDBFolderRec> folders;
    if (!database->Do(Request::GetChildList, GetFolderRecord(*folder, false).FOLDER_ID, folders))
        return false;
    for (const CDBFolderRec& child : folders)
        if (child.IS_EXCLUDE != TriState::Yes)
            children.Add(GetChild(folder, orv::FromStoredPath(child.NAME), orv::FileKind::Folder));
    return true;
}

bool COfflineFolder::EnumerateEntries(
    const DirEntryRefCountPtr& folder, CDirRefTable& children, const ListingProgress& progress, QString*)
{
    if (!AddFolders(folder, children))
        return false;
    CollectionClass<CDBAssetRec> assets;
    if (const int64_t id = GetFolderRecord(*folder, false).FOLDER_ID;
        id != 0 && !m_pDataManager->GetDatabase()->Do(Request::GetAssetListByFolder, id, false, assets))
        return false;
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
    return AddFolders(DirEntryRefCountPtr(const_cast<IDirEntry*>(&folder)), folders) && !folders.IsEmpty();
}
