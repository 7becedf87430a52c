// The groups of the export window.
#pragma once

#include "Products/Mirell/Export/CExportDlg.h"

[[nodiscard]] CExportBaseGroup* MakeFolderGroup(CExportSettings& settings);
[[nodiscard]] CExportBaseGroup* MakeNameGroup(CExportSettings& settings, const CExportDlg::Context& context);
[[nodiscard]] CExportBaseGroup* MakeFormatGroup(CExportSettings& settings);
[[nodiscard]] CExportBaseGroup* MakeSizeGroup(CExportSettings& settings);
[[nodiscard]] CExportBaseGroup* MakeMetadataGroup(CExportSettings& settings);
// Null when there is nothing to choose.
[[nodiscard]] CExportBaseGroup* MakeActionsGroup(CExportSettings& settings, const CExportDlg::Context& context);
