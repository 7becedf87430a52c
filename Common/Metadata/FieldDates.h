// The dates of fields as people see them: those that the program keeps by the clock of this place, those that cameras
// and people wrote down as they stand.
#pragma once

#include "Common/Metadata/Fields.h"

#include <QDateTime>

[[nodiscard]] QDateTime GetShownDate(METADATA_TAG field, orv::FileTime time); // invalid when there is none
