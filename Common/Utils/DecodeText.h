// What somebody wrote into a text file, in whatever editor.
#pragma once

#include <QString>

namespace orv {

// By its mark; else it is UTF-8, or in the code page of the person's language.
[[nodiscard]] QString DecodeText(const QByteArray& file);

} // namespace orv
