#pragma once

#include <QString>

namespace orv {

// How the file is spelled that is there in place of this one: "photo.JPG" for "photo.jpg". On a card or on another
// system the two would be one, and one of them would be lost. The path itself when there is none.
[[nodiscard]] QString FindSpelling(const QString& path);

} // namespace orv
