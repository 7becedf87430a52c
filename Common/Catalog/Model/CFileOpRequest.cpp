#include "Common/Catalog/Model/CFileOpRequest.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Catalog/Model/CFileOpEngine.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

void CFileOpRequest::AddEntry(const DirEntryRefCountPtr& entry)
{
    m_items.Add(entry);
}

void CFileOpRequest::AddEntries(const CDirRefTable& entries)
{
    m_items.MergeNew(entries);
}

// A copy leaves alone what it is made of.
CScanPause::Paths CFileOpRequest::FindChanged() const
{
    CScanPause::Paths changed;
    for (const DirEntryRefCountPtr& entry : m_items) {
        const QString path = entry->GetPath();
        const QString folder
            = orv::SetTrailingSlash(targetFolder ? targetFolder->GetPath() : orv::GetParentPath(path), orv::Slash::Add);
        if (m_kind != FileOpKind::Copy)
            changed.insert(path);
        if (m_kind != FileOpKind::Delete) // files may get other names there
            changed.insert(!entry->IsFolder() ? folder : folder + (newName.isEmpty() ? entry->GetName() : newName));
    }
    return changed;
}

// With what lies in those folders whose files get new records, since they are copied or go to another disk.
static CDirRefTable FindFollowed(const CDirRefTable& items, FileOpKind kind, const DirEntryRefCountPtr& target)
{
    CDirRefTable files = items;
    const auto isElsewhere = [&](const IDirEntry& folder) {
        const auto from = orv::GetFileInfo(folder.GetPath()), to = orv::GetFileInfo(target->GetPath());
        return from && to && from->device != to->device;
    };
    for (const DirEntryRefCountPtr& item : items)
        if (target && item->IsFolder() && !item->IsLink()
            && (kind == FileOpKind::Copy || (kind == FileOpKind::Move && isElsewhere(*item))))
            CBrowseAndScanManager::BrowseEntry(item, files, true);
    return files;
}

FileOpResult CFileOpRequest::Run()
{
    if (m_items.IsEmpty())
        return FileOpResult::Done;
    const auto held = BrowseHost().HoldBackgroundTasks ? BrowseHost().HoldBackgroundTasks() : nullptr;
    FollowOthers(FindFollowed(m_items, m_kind, targetFolder));
    const CScanPause pause(FindChanged());
    if (const auto& cancel = BrowseHost().CancelAllBrowses)
        cancel();
    const FileOpResult result = CFileOpEngine(*this).Run();
    TellWindows();
    if (const auto& rescan = BrowseHost().RunPendingRescans)
        rescan();
    return result;
}

void CFileOpRequest::TellWindows()
{
    if (const auto faceWork = m_items[0]->GetDataManager()->GetFaceWork()) {
        CDirRefTable gone = m_removed, written = m_created;
        gone.AppendTable(m_superseded);
        written.AppendTable(m_replaced);
        faceWork->OnFilesChanged(gone, written);
    }

    const auto tell = [](const auto& callback, const CDirRefTable& entries) {
        if (callback && !entries.IsEmpty())
            callback(entries);
    };
    tell(BrowseHost().OnDirEntriesDeleted, m_removed);
    tell(BrowseHost().OnDirEntriesDeleted, m_superseded);
    tell(BrowseHost().OnDirEntriesAdded, m_created);
    tell(BrowseHost().OnDirEntriesAdded, m_replaced);
    tell(BrowseHost().OnDirEntriesChanged, m_replaced);
}

DirEntryRefCountPtr CreateNewFolder(const DirEntryRefCountPtr& parent, QString* error)
{
    if (!parent || !parent->CanCreateFolders(error))
        return {};
    const QString base = orv::Str(18105, "New folder");
    QString name = base;
    for (int n = 2; orv::FileExists(orv::PathCombine(parent->GetPath(), name)); ++n)
        name = u"%1 (%2)"_s.arg(base).arg(n);
    return parent->CreateFolder(name, error);
}
