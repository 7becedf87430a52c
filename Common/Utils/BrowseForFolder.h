// BrowseForFolderDialog: lets the user choose a folder. ExpandHome: for those who type it.
#pragma once

#include <QString>

class QWidget;

namespace orv {

// Opens at the path, or at the nearest folder above it that is there. Empty when the user cancels.
[[nodiscard]] QString BrowseForFolderDialog(QWidget* owner, const QString& path, const QString& title);

[[nodiscard]] QString ExpandHome(QString path); // "~/Pictures"

} // namespace orv
