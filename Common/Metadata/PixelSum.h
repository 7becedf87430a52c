// A check sum of a picture that doesn't change with the texts in its file. Empty when the file can't be read.
#pragma once

#include <QString>

[[nodiscard]] QString GetPixelSum(const QString& path);
