// The settings with which the first developer of camera files worked, in the terms of the later ones.
#pragma once

#include <QString>

// What the pictures looked like counts: the same numbers meant another light, and cropping started anew.
[[nodiscard]] QString ConvertFirstDevelopText(const QString& text);
