// Where things lie. One user is one HOME: everything is found through HOME and the XDG variables only, so that
// each test and each working tree has a program of its own.
//
// Our own folders are made when they are asked for; when that fails, the path is answered all the same.
#pragma once

#include <QString>

namespace orv {

enum class KnownFolder {
    Home,
    LocalData, // what the user keeps: holds "Orv Systems/Catalogs", "Orv Systems/Presets", logs and the like
    Settings,  // our own folder with the registry store
    State,     // our own folder for locks and crash reports
    Cache,     // our own folder for what can be made again
    Temporary, // our own folder for what only a running program needs
    Desktop,   // the user's, from here on: may be missing
    Documents,
    Pictures,
    Videos,
    Music,
    Downloads,
    DesktopSettings, // of the desktop itself: what starts at login, which program opens what
};

[[nodiscard]] QString GetKnownFolder(KnownFolder folder);

// A folder or file below LocalData, for example "Orv Systems/Catalogs/250Hemlar"; the folder is not made.
[[nodiscard]] QString LocalDataPath(const QString& below);

[[nodiscard]] QString GetExecutablePath(); // of the running program
[[nodiscard]] QString GetProgramFolder();  // beside it lie the other programs, the texts and the plug-ins

} // namespace orv
