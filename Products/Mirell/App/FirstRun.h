// What happens once for each user, before the first window.
#pragma once

namespace orv {
class CGlobalOptions;
class COptions;
} // namespace orv

[[nodiscard]] bool IsFirstRun();
void PrepareFirstRun(orv::CGlobalOptions& globalOptions, orv::COptions& options); // it isn't the first one afterwards
