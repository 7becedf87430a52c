// The cards, discs and devices that are there, and how people know them.
#pragma once

#include "Products/Mirell/Devices/ImportSource.h"

// Cameras put their pictures below this folder. Built-in readers don't tell that their cards can be taken out.
[[nodiscard]] bool IsCameraCard(const QString& folder);

// Those with pictures, also when nobody has mounted them yet; devices are among the cards. Asks the disks: on a worker.
[[nodiscard]] std::vector<ImportSource> FindImportSources(ImportSource::Kind kind);
[[nodiscard]] ImportSource DescribeImportSource(const QString& folder); // or a camera's, or its name
