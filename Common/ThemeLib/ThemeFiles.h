// The themes in the person's configuration: "Themes.json" is written by hand and may have themes of its own,
// "Saved.json" beside it has the colours that were chosen in the theme editor.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

[[nodiscard]] QString GetThemesFolder();
void LoadThemeFiles();
[[nodiscard]] orv::Result<> SaveThemes();

// A file that couldn't be read, and why: tell the person once. Empty otherwise.
struct DamagedThemeFile {
    QString path, reason;
};
[[nodiscard]] DamagedThemeFile TakeDamagedThemeFile();
