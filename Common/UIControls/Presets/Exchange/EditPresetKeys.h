// Where the settings keep the presets of the filters: a key for each filter, a value for each preset.
#pragma once

#include "Common/Platform/RegistryStore.h"

namespace orv {

inline const QString EditPresetsPath = QStringLiteral(R"(Software\Orv Systems\ZozuDez\Presets)");
// Below a filter's key that was made by an import: the filter still has to add the presets that come with it.
inline const QString OwnPresetsMissing = QStringLiteral("Own presets missing");

// One that leads to no other key.
[[nodiscard]] inline bool IsFilterName(const QString& name)
{
    return !name.isEmpty() && !name.contains(u'\\') && !name.contains(u'/');
}

} // namespace orv
