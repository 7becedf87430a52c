// Where the pictures go that phones send: chosen in the options, else a folder among the person's pictures.
#pragma once

#include <QString>

namespace orv {

class COptions;

[[nodiscard]] QString GetMobileSyncFolder(); // as it is stored; it needn't exist
[[nodiscard]] QString GetMobileSyncFolder(COptions& options);
[[nodiscard]] QString GetDefaultMobileSyncFolder();

} // namespace orv
