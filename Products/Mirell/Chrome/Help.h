// The pages of the help. A feature names its own topics in its own files, in the same namespace;
// a page of docs/manual claims them.
#pragma once

#include <QString>

namespace Topic {
inline constexpr int Contents = 0;
inline constexpr int ManageMode = 102227;
inline constexpr int FileList = 20;
inline constexpr int ToolBars = 29;
inline constexpr int Keys = 18500;
} // namespace Topic

void ShowHelp(int topic);

// The address of a page on the web, given as the texts have it. Empty as long as that only stands for a real one: what
// would lead there is hidden.
[[nodiscard]] QString GetWebPage(const QString& address);
