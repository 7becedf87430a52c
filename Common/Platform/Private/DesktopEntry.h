// The small files through which a desktop knows programs: those that start at login and those that open files.
#pragma once

#include "Common/Base/Result.h"

#include <QString>
#include <QStringList>

namespace orv {

struct DesktopEntry {
    QString name;    // for people
    QString program; // path of the program file
    QStringList arguments = {};
    QStringList mimeTypes = {}; // of files that it opens; they follow the arguments
};

Result<> WriteDesktopEntry(const QString& file, const DesktopEntry& entry);

} // namespace orv
