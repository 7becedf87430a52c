// Texts in stored documents that must be printable ASCII: "caf=C3=A9", "a=3Db".
//
// Each UTF-16 unit is written as UTF-8 of its own, so halves of surrogate pairs too.
#pragma once

#include <QString>

[[nodiscard]] QString EncodeEscapedText(const QString& text);
[[nodiscard]] QString DecodeEscapedText(const QString& text); // ends where an escape is cut off

// The words of a rich text, without its formatting.
[[nodiscard]] QString StripRtfMarkup(const QString& text);
