#pragma once

#include <QStringList>

namespace orv {

// How the file is spelled that is there in place of this one: "photo.JPG" for "photo.jpg". On a card or on another
// system the two would be one, and one of them would be lost. The path itself when there is none.
[[nodiscard]] QString FindSpelling(const QString& path);

// With the name that the folder has for it: some disks answer to each spelling, and the catalog would have the picture
// once for each. The path itself when it isn't there.
[[nodiscard]] QString GetSpelledPath(const QString& path);
[[nodiscard]] QStringList GetSpelledPaths(const QStringList& paths); // reads each folder once

} // namespace orv
