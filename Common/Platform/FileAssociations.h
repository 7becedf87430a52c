// FileAssociations: which program opens a kind of file when the user clicks one in the file manager.
//
// Kinds are MIME types ("image/jpeg"). A program of ours is made known to the desktop when it is chosen.
#pragma once

#include "Common/Base/Result.h"

#include <QString>
#include <QStringList>

namespace orv {

// Of everyday pictures, which people expect to open with one and the same program.
[[nodiscard]] const QStringList& GetPictureTypes();

[[nodiscard]] bool OpensByDefault(const QString& program, const QString& mimeType);
// What opened them before stays behind it in the list.
Result<> MakeDefaultProgram(const QString& program, const QString& displayName, const QStringList& mimeTypes);
// They open again with what did so before, or with what the desktop chooses.
Result<> GiveUpDefaultProgram(const QString& program, const QStringList& mimeTypes);

} // namespace orv
