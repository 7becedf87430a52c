#include "Common/Catalog/Browse/HostSettings.h"

#include "Common/Settings/CDisplayOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CThumbnailOptions.h"

using namespace Qt::StringLiterals;

void AddSettings(BrowseHostCallbacks& host, const std::function<std::shared_ptr<orv::COptions>()>& getOptions)
{
    const auto setting = [&]<class Group>(orv::Option<bool> Group::*member) {
        return [getOptions, member] { return ((*getOptions()->Get<Group>().Lock()).*member).Get(); };
    };
    host.IsRemovableExcluded = setting(&orv::CFileListOptions::alwaysExcludeRemovableDrives);
    host.IsOpticalExcluded = setting(&orv::CFileListOptions::alwaysExcludeCDDrives);
    host.GetShowXmpFiles = setting(&orv::CFileListOptions::showXmpFiles);
    host.GetHighQualityThumbnails = setting(&orv::CFileListOptions::generateHighQualityThumb);
    host.GetUseEmbeddedThumbnails = setting(&orv::CFileListOptions::useEmbeddedThumbnails);
    host.GetStoreMaxThumbSize = setting(&orv::CThumbnailOptions::storeMaxThumbSize);
    host.GetEmbedPendingForTagged = setting(&orv::CFileListOptions::embedPendingForTagged);
    host.GetSaveOriginals = setting(&orv::CFileOperationOptions::saveOriginals);
    host.GetUseRawEmbeddedPreview = setting(&orv::CDisplayOptions::useRAWEmbeddedPreview);
    host.IsExifAutoRotateEnabled = [] {
        return orv::RegKey(orv::RegRoot::User, u"Software\\Orv Systems\\PlugIns\\IDE_OrvStd"_s)
                   .GetDWORD(u"ExifRotate"_s, 1)
            != 0;
    };
}

CScanParam MakeScanParam(orv::COptions& options)
{
    const auto list = options.Get<orv::CFileListOptions>().Lock();
    CScanParam param;
    param.dbDateMode = list->dbDateMode;
    param.importExifMetadata = param.importCatalogData = list->importExifMetadata;
    return param;
}
