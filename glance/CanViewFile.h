// What the small viewer shows itself. Films, sounds and documents are the main program's.
#pragma once

#include <QString>

// `byContent`: the user wants files opened whatever their name. Then it may read the file.
[[nodiscard]] bool CanViewFile(const QString& path, bool byContent);
