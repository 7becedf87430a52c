// Making pixels smaller by averaging what each covers, a part at a time. See-through pixels count by their alpha.
#pragma once

#include "Common/PImage/CDIB.h"

namespace orv {

[[nodiscard]] bool CanReduce(const CDIB& source); // greys from 8 bits on, and colours from 24

// The `part` (in storage rows) of the source at another size, in its format. A draft looks at four pixels for each.
void ReducePart(const CDIB& source, QSize size, const QRect& part, bool isDraft, uint8_t* to, size_t stride);

// Empty without memory.
[[nodiscard]] CDIBPtr ReduceOnAllCores(const CDIB& source, QSize size);

} // namespace orv
