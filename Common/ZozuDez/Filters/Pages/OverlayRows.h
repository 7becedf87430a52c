// What all pages have that lay a text or a picture on another one.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/ZozuDez/Filters/FilterRow.h"

class QPlainTextEdit;

namespace orv {

inline constexpr QLatin1StringView ProgramIconPath{"[Mirell]"}; // in the place of a file: the program's icon

// Empty when it is gone or damaged. The last few are kept: every preview asks again. Any thread but the window's, since
// it may have to read and decode the file.
[[nodiscard]] CDIBPtr LoadPagePicture(const QString& path);
// For the window's thread: in a moment, unless the page closes first.
void UsePagePicture(CSliderTabFilterPage& page, const QString& path, std::function<void(const CDIBPtr&)> use);
// Any thread. On the window's, a picture that nobody has read yet counts as a good one.
[[nodiscard]] bool HasPagePicture(const QString& path);

// A note that names the file while it can't be read.
[[nodiscard]] FilterRow PictureComplaint(std::function<QString(const FilterValues&)> pathOf);
// Shows it. A click tells the colour there.
[[nodiscard]] FilterRow PictureToPickFrom(std::function<QString(const FilterValues&)> pathOf,
    std::function<void(CSliderTabFilterPage&, const QColor&)> picked);

// For the values of a StoredText.
[[nodiscard]] QPlainTextEdit* MakeTextField(CSliderTabFilterPage& page, const char* key);
[[nodiscard]] FilterRow FontList(const char* key);

} // namespace orv
