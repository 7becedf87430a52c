// The files of presets, and of their categories and keys: JSON, replaced whole, and marked read-only.
#pragma once

#include "Common/Presets/CORVPreset.h"

namespace orv {

[[nodiscard]] QJsonObject NewPresetDocument(int minorVersion);
PresetResult ReadPresetFile(const QString& path, QJsonObject& document); // of a version that we know

// A file that is there and isn't `known` to us stays, under another name.
PresetResult WritePresetFile(const QString& path, const QJsonObject& document, bool known);

// Keys as the files number them. 0 for those that have no number.
[[nodiscard]] int ToStoredKey(const QKeySequence& keys);
[[nodiscard]] QKeySequence FromStoredKey(int stored);

} // namespace orv
