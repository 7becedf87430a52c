// For messages: each on a line of its own, and how many more there are than people read.
#pragma once

#include <QStringList>

namespace orv {

[[nodiscard]] QString ShortList(const QStringList& lines, qsizetype most = 8);

} // namespace orv
