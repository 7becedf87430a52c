// Numbers, sizes and dates as the user's language writes them; dates in and out of the clipboard.
#pragma once

#include <QDateTime>
#include <QString>

#include <cstdint>

namespace orv {

[[nodiscard]] QString FormatNumberForLocale(int64_t number); // 1,234,567
[[nodiscard]] QString FormatByteSize(uint64_t bytes);        // 3.4 MB

enum class DateTimePart { Date, Time, Both };
[[nodiscard]] QString FormatDateTime(const QDateTime& time, DateTimePart part = DateTimePart::Both);
[[nodiscard]] QString GetDateTimePattern(DateTimePart part);
[[nodiscard]] QString FormatExifDateTime(const QDateTime& time); // 2024:02:29 07:05:09

[[nodiscard]] double ParseLocaleFloat(const QString& text); // with the user's decimal separator; 0 for none

bool CopyTextToClipboard(const QString& text);
bool CopyDateTimeToClipboard(const QDateTime& time); // as text, and as a value that our own fields take
[[nodiscard]] QDateTime DateTimeFromClipboard();     // invalid when there is none

} // namespace orv
