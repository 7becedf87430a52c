// The pictures that come with the filters; tools/make-filter-pictures makes them.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QString>

namespace orv {

// From the packed resources, such as "brush.png". Empty when it is missing, which is logged.
[[nodiscard]] CDIBPtr LoadFilterPicture(const QString& name);

// The folders beside the program with the border's textures and edges; an edge is white where the picture shows.
[[nodiscard]] QString BorderTexturesFolder();
[[nodiscard]] QString BorderEdgesFolder();

} // namespace orv
