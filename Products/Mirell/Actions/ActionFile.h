// An action file (".orva"): a ZIP archive with the script's document, "instructions.xml", and the pictures and tables
// that its steps need. Its name is the action's name.
//
// Such files come from strangers: they are read into memory, within limits, and name no other file. All functions may
// wait for the disk.
#pragma once

#include "Common/Platform/Files.h"
#include "Common/ZozuDez/Actions/CActionScript.h"

namespace orv {
class CZipReader;
}

inline constexpr QStringView ActionFileExtension = u"orva", ActionPackExtension = u"orvapk";

enum ActionFileError { ActionFileDamaged = 1, ActionFileTooNew = 2 }; // codes beside those of the system

// The error's code is an ActionFileError, or the system's.
[[nodiscard]] orv::Result<orv::ActionScriptPtr> ReadActionFile(const QString& path);
[[nodiscard]] orv::Result<orv::ActionScriptPtr> ReadAction(const QByteArray& file, const QString& name);

[[nodiscard]] orv::Result<QByteArray> PackAction(const orv::CActionScript& script);

// Another identity for the same action: all else in the file stays as it is.
[[nodiscard]] QString NewActionGuid();
[[nodiscard]] orv::Result<QByteArray> ChangeActionGuid(const QByteArray& file, const QString& guid);

[[nodiscard]] QString DescribeActionFileFailure(const orv::Error& error); // for people: one sentence

// Names of actions and categories become names of files, and travel to other systems.
inline constexpr QStringView CharactersRefusedInActionNames = uR"(\/:*?"<>|&')";
inline constexpr int LongestActionName = 100;
[[nodiscard]] QString MakeValidActionName(const QString& name); // of one that somebody else has given; never empty
