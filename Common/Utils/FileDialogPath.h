// What a file dialog answers, as a path in the form of FileName.h.
#pragma once

#include "Common/Platform/FileName.h"

#include <QFile>

namespace orv {

[[nodiscard]] inline QString FromFileDialog(const QString& chosen)
{
    return chosen.isEmpty() ? QString() : FromFileBytes(QFile::encodeName(chosen).toStdString());
}

} // namespace orv
