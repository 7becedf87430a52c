// The small forms that the service and the program share: paths, names, times.
//
// An online item has a path of its own in the program, "//mirell-online-root/USER/Trips/beach.jpg"; what comes behind
// the root is the user id of the account. The service calls the same file "/Trips/beach.jpg".
#pragma once

#include "Common/Base/Values.h"

#include <QString>

#include <ctime>
#include <optional>

inline constexpr QStringView OnlineRootPrefix = u"//mirell-online-root";

[[nodiscard]] QString GetOnlineRootPath(const QString& userId);
// A name that an item may have: one level, and none of the ways up.
[[nodiscard]] bool IsOnlineName(QStringView name);

// None when it lies outside this account, or when the service couldn't keep one of its names. Folders end in a slash,
// and so do files without an extension of three letters: services count on it. Not escaped.
[[nodiscard]] std::optional<QString> ToProtocolPath(const QString& path, const QString& userId, bool isFolder);

// Without what no XML can hold, however it is written: the reading of all that follows would end there.
[[nodiscard]] QString RemoveControls(QString text);

// Five characters become "&#038;" and the like, control characters go. Reading leaves other references as they are.
[[nodiscard]] QString EscapeOnlineText(QStringView text);
[[nodiscard]] QString UnescapeOnlineText(QStringView text);

// Fourteen digits, from the year to the second. The service keeps times of files in UTC; "local" ones are for records
// of this computer. Parts that can't be become the first of their kind; a shorter text is no time.
[[nodiscard]] orv::FileTime ParseOnlineTimeToFileTime(QStringView text);
[[nodiscard]] QString FormatFileTimeAsOnlineTime(orv::FileTime time);
[[nodiscard]] std::time_t ParseOnlineTimeToTime(QStringView localText); // 0 for no time
[[nodiscard]] QString FormatTimeAsOnlineTime(std::time_t time);         // local
