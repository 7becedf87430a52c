#include "Products/Mirell/SelectItems/ItemFilter.h"

#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/PlugIns/PlugInManager.h"

#include <QFileInfo>

CDirRefTable ItemFilter::Filter(const CDirRefTable& entries) const
{
    if (leaveOut == 0)
        return entries;
    return entries.Filter([this](const IDirEntry& entry) {
        const QString extension = QFileInfo(entry.GetName()).suffix().toLower();
        return !(leaveOut & Volumes && entry.IsVolumeRoot()) && !(leaveOut & Folders && entry.IsFolder())
            && !(leaveOut & Files && entry.IsFile()) && !(leaveOut & AllButPictures && !entry.IsImage())
            && !(leaveOut & Absent && (entry.IsOrphan() || IsAway(entry)))
            && !(leaveOut & NotWritable && !orv::PlugInManager::GetInstance().FindEncoderForFormat(extension))
            && !(leaveOut & OtherExtensions && !extensions.contains(extension));
    });
}
