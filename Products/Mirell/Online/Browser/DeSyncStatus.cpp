#include "Products/Mirell/Online/Browser/DeSyncStatus.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Online/Model/COnlineModel.h"

using orv::Str;

DeSyncStatus GetDeSyncStatus(const DirEntryRefCountPtr& entry)
{
    COnlineModel* const model = COnlineModel::Get();
    if (!model || !entry)
        return DeSyncStatus::Unknown;
    const COnlineSyncList& pairs = model->GetSyncList();
    const bool isOnline = COnlineModel::IsOnline(*entry);
    QString path = entry->GetPath();
    if (!isOnline && entry->IsFolder() && orv::FindContainer(path))
        return DeSyncStatus::NotPlain;
    if (isOnline)
        path = path.mid(model->GetRoot()->GetPath().size() + 1);
    const auto isPair = [&] { return (isOnline ? pairs.FindByOnlinePath(path) : pairs.FindByLocalPath(path)) != 0; };
    if (entry->IsFolder() && isPair())
        return DeSyncStatus::Itself;
    for (qsizetype end = path.lastIndexOf(u'/'); end > 0; end = path.lastIndexOf(u'/')) {
        path.truncate(end);
        if (isPair())
            return DeSyncStatus::Inside;
    }
    return DeSyncStatus::No;
}

namespace {

bool IsSynchronised(const DirEntryRefCountPtr& entry)
{
    const DeSyncStatus status = GetDeSyncStatus(entry);
    return status == DeSyncStatus::Itself || status == DeSyncStatus::Inside;
}

} // namespace

QString DescribeOnlineItem(const DirEntryRefCountPtr& entry)
{
    const COnlineModel* const model = COnlineModel::Get();
    if (!model || !COnlineModel::IsOnline(*entry))
        return {};
    const OnlineItem item = model->GetItem(entry);
    switch (item.work) {
    case OnlineWork::Uploading:
        return Str(295601, "Uploading");
    case OnlineWork::OnItself:
        return Str(295602, "Being changed");
    case OnlineWork::Inside:
    case OnlineWork::None:
        break;
    }
    if (!item.isFolder)
        return {};
    return item.isPublic ? Str(295603, "Public") : IsSynchronised(entry) ? Str(295604, "Synchronised") : QString();
}

const char* GetOnlineFolderIcon(const DirEntryRefCountPtr& folder)
{
    const COnlineModel* const model = COnlineModel::Get();
    const OnlineItem item = model && folder ? model->GetItem(folder) : OnlineItem();
    return item.work == OnlineWork::OnItself ? "hourglass-split"
        : item.isPublic                      ? "globe2"
        : IsSynchronised(folder)             ? "arrow-repeat"
                                             : nullptr;
}
