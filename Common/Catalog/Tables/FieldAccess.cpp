#include "Common/Catalog/Tables/FieldAccess.h"

#include "Common/Base/UpperCase.h"
#include "Common/XBase/Data4.h"

#include <fmt/format.h>

#include <cstring>

namespace {

constexpr int64_t s_dayNumberOf1601 = 2'305'814; // as tables count the days
constexpr uint32_t s_blanks = 0x20202020;
constexpr int64_t s_millisecondsPerDay = 86'400'000;

std::string DateTimeCall(const CalendarTime& t)
{
    return fmt::format(
        "DATETIME( {}, {}, {}, {}, {}, {}, {})", t.year, t.month, t.day, t.hour, t.minute, t.second, t.millisecond);
}

} // namespace

// Names fill a small part of their columns: the rest is passed eight blanks at a time.
std::string_view TrimBlanks(std::string_view text)
{
    constexpr uint64_t blanks = 0x2020'2020'2020'2020;
    for (uint64_t last = blanks; text.size() >= sizeof last;) {
        std::memcpy(&last, text.data() + text.size() - sizeof last, sizeof last);
        if (last != blanks)
            break;
        text.remove_suffix(sizeof last);
    }
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

QString ReadText(xbase::Field4& field)
{
    const std::string_view text = field.type() == 'M' ? field.memo() : TrimBlanks(field.memo());
    return QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
}

void WriteText(xbase::Field4& field, const QString& text)
{
    const QByteArray utf8 = text.toUtf8();
    field.memoAssign({utf8.constData(), static_cast<size_t>(utf8.size())});
}

FileTime ReadTime(const xbase::Field4& field)
{
    if (field.type() == 'D')
        return ParseFileDate({field.ptr(), 8});
    uint32_t parts[2]; // day number, milliseconds
    std::memcpy(parts, field.ptr(), sizeof parts);
    if (parts[0] == 0 || parts[0] == s_blanks || parts[0] < s_dayNumberOf1601)
        return FileTime::None;
    const int64_t inDay = parts[1] == s_blanks ? 0 : std::min<int64_t>(parts[1], s_millisecondsPerDay - 1);
    return static_cast<FileTime>(
        ((parts[0] - s_dayNumberOf1601) * s_millisecondsPerDay + inDay) * static_cast<int64_t>(TicksPerMillisecond));
}

CatalogResult WriteTime(xbase::Field4& field, FileTime time)
{
    const CalendarTime t = ToCalendarTime(time);
    if (t.year > 3000)
        return CatalogResult::BadDate;
    if (field.type() == 'D')
        field.assign(IsFileTimeEmpty(time) ? std::string() : FormatFileDate(time));
    else
        field.assignDateTime(fmt::format("{:04}{:02}{:02}{:02}:{:02}:{:02}.{:03}", t.year, t.month, t.day, t.hour,
            t.minute, t.second, t.millisecond));
    return CatalogResult::Success;
}

std::string QuoteForExpression(const QString& text)
{
    // A text constant can't hold its own quotes: they become a constant of the other kind.
    const std::string utf8 = text.toStdString();
    std::string quoted = "\"";
    for (const char c : utf8) {
        if (c == '"')
            quoted += "\" + '\"' + \"";
        else
            quoted += c;
    }
    return quoted + '"';
}

std::string DateTimeRangeFilter(std::string_view column, FileTime from, FileTime to)
{
    const std::string first = DateTimeCall(ToCalendarTime(from));
    const std::string last = DateTimeCall(ToCalendarTime(to));
    if (IsFileTimeEmpty(from) && IsFileTimeEmpty(to))
        return {};
    if (IsFileTimeEmpty(to))
        return fmt::format("{} >= {}", column, first);
    if (IsFileTimeEmpty(from)) // empty dates are smaller than all others and don't count
        return fmt::format("({0} > {1} .AND. {0} <= {2})", column, DateTimeCall({1000, 1, 1}), last);
    return fmt::format("({0} >= {1} .AND. {0} <= {2})", column, first, last);
}

std::string UpperUtf8(const QString& text)
{
    return orv::ToUpper(std::string_view(text.toStdString()));
}

std::string NameKey(const QString& name)
{
    std::string key = UpperUtf8(name);
    key.resize(240, ' ');
    return key;
}

int64_t DateKey(FileTime date)
{
    return IsFileTimeEmpty(date) ? 0
                                 : s_dayNumberOf1601 * s_millisecondsPerDay + static_cast<int64_t>(Milliseconds(date));
}

std::string IDKey(int64_t id, int digits)
{
    return fmt::format("{:0{}}", id, digits);
}

std::string PairKey(int64_t first, int64_t second, int digits)
{
    return IDKey(first, digits) + IDKey(second, digits);
}

void CopyColumns(xbase::Data4& from, xbase::Data4& to)
{
    for (int i = 0; i < from.fieldCount(); ++i) {
        if (xbase::Field4* field = to.field(from.field(i)->name()))
            field->assignField(*from.field(i));
    }
}
