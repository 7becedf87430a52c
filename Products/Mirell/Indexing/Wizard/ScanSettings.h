// Which folders the catalog is to read, and what it takes from their files.
#pragma once

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Settings/CScannerOptions.h"

class CDataManager;
namespace orv {
class COptions;
}

struct ScanSettings {
    std::vector<orv::ScannerFolder> folders;
    bool importsExifMetadata = true;
    bool importsOrganizerInfo = true; // ratings, keywords and the like
    bool takesFaceNames = true;       // of people; counts for all pictures that are searched from then on
    bool buildsThumbnails = true;
    bool makesPreviews = false; // of camera files that were developed elsewhere
    bool includesArchives = false;
    bool onlyMedia = true;

    // Those of the last time, or these folders; without any, the Pictures folder.
    void LoadFromOptions(orv::COptions& options, const CDirRefTable& chosen);
    void SaveToScannerOptions(orv::CScannerOptions& options) const;

    [[nodiscard]] std::vector<CBrowseParam> GetBrowseParams(CDataManager& data) const;
    [[nodiscard]] CScanParam GetScanParam(orv::COptions& options) const;
};
