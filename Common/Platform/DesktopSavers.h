// DesktopSavers: screen savers of ours among those of XScreenSaver. Its file, ~/.xscreensaver, keeps all that it says
// else. MATE and Xfce run only what the system has installed for them: there our package brings an entry of its own.
// Other desktops take none.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

namespace orv {

struct DesktopSaver {
    QString name;    // for people
    QString program; // path of the program file
};

[[nodiscard]] bool TakesSavers(); // XScreenSaver is there

// Lists it; "current": it is the one that is shown from now on.
enum class SaverUse { Listed, Current };
Result<> AddDesktopSaver(const DesktopSaver& saver, SaverUse use);

[[nodiscard]] bool IsCurrentSaver(const QString& program);
Result<> StopUsingSaver(const QString& program); // the screen goes dark instead. Another one stays as it is

} // namespace orv
