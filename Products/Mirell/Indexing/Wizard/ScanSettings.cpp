#include "Products/Mirell/Indexing/Wizard/ScanSettings.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostSettings.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"

namespace {

constexpr int OnlyMedia = 0, AllFiles = 2; // as they are stored

} // namespace

void ScanSettings::LoadFromOptions(orv::COptions& options, const CDirRefTable& chosen)
{
    importsExifMetadata = options.Get<orv::CFileListOptions>()->importExifMetadata;
    const auto scanner = options.Get<orv::CScannerOptions>().Lock();
    importsOrganizerInfo = scanner->importOrganizerInfo;
    takesFaceNames = scanner->importFaceData;
    buildsThumbnails = scanner->buildThumbnails;
    makesPreviews = scanner->createRip;
    includesArchives = scanner->includeArchives;
    onlyMedia = scanner->scanFileType == OnlyMedia;
    folders = chosen.IsEmpty() ? scanner->folders : std::vector<orv::ScannerFolder>();
    for (const DirEntryRefCountPtr& folder : chosen)
        folders.push_back({.folder = orv::ItemId::FromPath(folder->GetPath()), .rescan = true});
    if (folders.empty())
        folders = {{.folder = orv::ItemId::FromPath(GetKnownFolder(orv::KnownFolder::Pictures)), .rescan = true}};
}

void ScanSettings::SaveToScannerOptions(orv::CScannerOptions& options) const
{
    options.folders = folders;
    options.importOrganizerInfo = importsOrganizerInfo;
    options.importFaceData = takesFaceNames;
    options.buildThumbnails = buildsThumbnails;
    options.createRip = makesPreviews;
    options.includeArchives = includesArchives;
    options.scanFileType = onlyMedia ? OnlyMedia : AllFiles;
}

std::vector<CBrowseParam> ScanSettings::GetBrowseParams(CDataManager& data) const
{
    std::vector<CBrowseParam> params;
    for (const orv::ScannerFolder& folder : folders) {
        CBrowseParam param;
        param.entries.Add(data.GetEntryForPath(folder.folder.Path()));
        param.withSubfolders = folder.subFolders;
        param.archivesToo = includesArchives;
        param.onlyMedia = onlyMedia;
        params.push_back(std::move(param));
    }
    return params;
}

CScanParam ScanSettings::GetScanParam(orv::COptions& options) const
{
    CScanParam param = MakeScanParam(options);
    param.importExifMetadata = importsExifMetadata;
    param.importCatalogData = param.importLeftOut = importsOrganizerInfo;
    param.makeThumbnails = buildsThumbnails;
    if (buildsThumbnails)
        param.visibleEntries = [] { return CDirRefTable(); }; // good thumbnails follow the quick ones, as in a window
    return param;
}
