// What all pages have that lay a text or a picture on another one.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/ZozuDez/Filters/FilterRow.h"

class QPlainTextEdit;

namespace orv {

// Empty when it is gone or damaged. The last few are kept: every preview asks again. Any thread.
[[nodiscard]] CDIBPtr LoadPagePicture(const QString& path);
// A note that names the file while it can't be read.
[[nodiscard]] FilterRow PictureComplaint(std::function<QString(const FilterValues&)> pathOf);

// For the values of a StoredText.
[[nodiscard]] QPlainTextEdit* MakeTextField(CSliderTabFilterPage& page, const char* key);
[[nodiscard]] FilterRow FontList(const char* key);

} // namespace orv
