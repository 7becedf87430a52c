// Copies of the pictures in every colour profile and with every rendering intent, to compare them side by side.
#pragma once

#include "Products/Mirell/Batch/BatchLauncher.h"
#include "Products/Mirell/Export/CExportSettings.h"

void TestColourProfiles(const BatchCall& call);
[[nodiscard]] std::vector<CExportSettings> BuildColorManagementTestSettings();
