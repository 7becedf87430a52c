// What the catalog wants of the person's settings, the same in every program that catalogs pictures.
#pragma once

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/HostCallbacks.h"

namespace orv {
class COptions;
}

// Fills the callbacks that only ask for a setting.
void AddSettings(BrowseHostCallbacks& host, const std::function<std::shared_ptr<orv::COptions>()>& getOptions);

[[nodiscard]] CScanParam MakeScanParam(orv::COptions& options);
