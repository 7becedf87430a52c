#pragma once

#include "Common/Utils/RegKey.h"

namespace orv {

// Where the editor keeps how its window was left.
[[nodiscard]] inline RegKey EditSettingsKey(const QString& below)
{
    return {RegRoot::User, QStringLiteral(R"(Software\Orv Systems\ZozuDez\Version 1.0\)") + below};
}

} // namespace orv
