// Names of files: bytes on disk, texts in the program.
//
// Linux names are bytes; some are no UTF-8, hold a backslash or end in a blank, and the catalog's tables could
// keep none of these. So the program's texts for names and paths have one reversible form: each such byte b is
// the letter U+F700 + b. Every path that is a QString has this form, in memory, tables and settings alike.
// Only Common/Platform turns it into bytes: never give a path to QFile, QDir or std::filesystem.
#pragma once

#include <QString>

#include <string>
#include <string_view>

namespace orv {

// The bytes that name the file on disk. Both take a single name or a whole path.
[[nodiscard]] std::string ToFileBytes(QStringView path);
[[nodiscard]] QString FromFileBytes(std::string_view bytes);

// For people: as the file manager shows the name, with a replacement character for what is no letter.
[[nodiscard]] QString ToDisplayName(const QString& path);

// Paths in tables and exchanged documents have backslashes.
[[nodiscard]] QString ToStoredPath(QString path);
[[nodiscard]] QString FromStoredPath(QString path);

} // namespace orv
