// CRunLengthEncoding: masks of 8 bits as text, for scripts. Masks of black and white alone have a shorter form.
//
// The text begins with the size and holds the rows from the bottom up, with the bytes that fill them.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QString>

namespace orv::CRunLengthEncoding {

[[nodiscard]] QString Encode(const CDIBPtr& mask); // empty for a mask that isn't one of 8 bits
// Empty for a text that can't be one. What runs end before is black.
[[nodiscard]] CDIBPtr Decode(QStringView text);
[[nodiscard]] bool IsBinaryMask(const CDIBPtr& mask);
[[nodiscard]] bool IsBinaryText(QStringView text);

} // namespace orv::CRunLengthEncoding
