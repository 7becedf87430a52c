// The object name of a window that itself brings files into folders, and says when it is done. Else each of them would
// be selected as it comes, as a camera's picture is, and take the place of what the person is working on.
#pragma once

#include <QLatin1StringView>

inline constexpr QLatin1StringView BringsFiles("BringsFiles");
