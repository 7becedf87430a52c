// What the rows of the properties pane know about single fields.
#pragma once

#include "Common/Metadata/Fields.h"

struct PropsFieldSlot {
    int maxLength = 0; // letters; 0: no limit
    int help = 0;      // the text that tells what belongs there; 0: none
};

[[nodiscard]] PropsFieldSlot GetPropsFieldSlot(METADATA_TAG tag);
