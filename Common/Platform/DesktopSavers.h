// DesktopSavers: screen savers of ours among those of the desktop: of XScreenSaver, MATE and Xfce. Others take none.
//
// XScreenSaver's own file, ~/.xscreensaver, keeps all that it says else.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

namespace orv {

struct DesktopSaver {
    QString name;    // for people
    QString program; // path of the program file
};

[[nodiscard]] bool TakesSavers(); // this desktop does

// Lists it; "current": it is the one that is shown from now on. MATE and Xfce have the person choose it themselves.
enum class SaverUse { Listed, Current };
Result<> AddDesktopSaver(const DesktopSaver& saver, SaverUse use);

[[nodiscard]] bool IsCurrentSaver(const QString& program);
Result<> StopUsingSaver(const QString& program); // the screen goes dark instead. Another one stays as it is

} // namespace orv
