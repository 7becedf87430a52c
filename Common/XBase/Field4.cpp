#include "Common/XBase/Field4.h"

#include "Common/Base/Utf8.h"
#include "Common/XBase/Data4.h"
#include "Common/XBase/Private/Table.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <utility>

namespace xbase {

namespace {

// So many bytes of a UTF-8 text fit, without a part of a letter at the end.
size_t LengthThatFits(std::string_view text, size_t room)
{
    if (text.size() <= room)
        return text.size();
    while (room > 0 && (text[room] & 0xC0) == 0x80)
        --room;
    return room;
}

double NumberIn(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" +"), text.size()));
    double number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number); // leaves 0 when there is none
    return number;
}

template<typename T>
T Clamped(double number)
{
    constexpr double lowest = std::numeric_limits<T>::min();
    if (std::isnan(number))
        return 0;
    const double rounded = std::round(number);
    if (rounded <= lowest)
        return std::numeric_limits<T>::min();
    return rounded >= -lowest ? std::numeric_limits<T>::max() : static_cast<T>(rounded);
}

std::string Digits(double number, int decimals)
{
    std::array<char, 400> digits{};
    const auto* end
        = std::to_chars(digits.data(), digits.data() + digits.size(), number, std::chars_format::fixed, decimals).ptr;
    return std::string(digits.data(), static_cast<size_t>(end - digits.data()));
}

std::u16string WideText(std::string_view utf8)
{
    std::u16string wide;
    while (!utf8.empty()) {
        auto [letter, length] = orv::DecodeUtf8(utf8);
        if (length == 0) { // a byte that is no letter
            letter = U'\uFFFD';
            length = 1;
        }
        utf8.remove_prefix(length);
        if (letter >= 0x10000) {
            wide += static_cast<char16_t>(0xD7C0 + (letter >> 10));
            letter = 0xDC00 + (letter & 0x3FF);
        }
        wide += static_cast<char16_t>(letter);
    }
    return wide;
}

} // namespace

Field4::Field4(Data4& table, int index)
    : m_table(&table)
{
    Bind(index);
}

void Field4::Bind(int index)
{
    const Private::Column& column = m_table->table().Columns()[static_cast<size_t>(index)];
    m_index = index;
    m_name = column.name;
    m_type = column.type;
    m_offset = column.offset;
    m_length = column.length;
    m_decimals = column.decimals;
}

const char* Field4::ptr() const
{
    return m_table->table().Buffer() + m_offset;
}

double Field4::asDouble() const
{
    const char* field = ptr();
    switch (m_type) {
    case 'B':
        return Private::Load<double>(field);
    case 'I':
        return Private::Load<int32_t>(field);
    case '7':
    case 'T':
        return Private::StoredTime(field);
    case 'L':
        return *field == 'T' || *field == 't' ? 1 : 0;
    case 'M':
    case 'X':
        return NumberIn(m_table->table().MemoOf(m_index));
    default:
        return NumberIn({field, static_cast<size_t>(m_length)});
    }
}

int32_t Field4::asInt() const
{
    return m_type == 'I' ? Private::Load<int32_t>(ptr()) : Clamped<int32_t>(std::trunc(asDouble()));
}

int64_t Field4::asLong() const
{
    return m_type == 'I' ? Private::Load<int32_t>(ptr()) : Clamped<int64_t>(asDouble());
}

int Field4::assignDouble(double value)
{
    char* field = m_table->table().ChangeBuffer() + m_offset;
    switch (m_type) {
    case 'B':
        Private::Store(field, value);
        return Done;
    case 'I':
        Private::Store(field, Clamped<int32_t>(value));
        return Done;
    case 'L':
        *field = value != 0 ? 'T' : 'F';
        return Done;
    case 'N':
    case 'F': {
        const std::string digits = Digits(value, m_decimals);
        const bool fits = digits.size() <= static_cast<size_t>(m_length);
        std::fill_n(field, m_length, fits ? ' ' : '*');
        if (fits)
            std::ranges::copy(digits, field + m_length - digits.size());
        return Done;
    }
    default:
        return assign(Digits(value, value == std::floor(value) ? 0 : 6));
    }
}

int Field4::assignLong(int64_t value)
{
    if (m_type == 'I' && std::in_range<int32_t>(value)) {
        Private::Store(m_table->table().ChangeBuffer() + m_offset, static_cast<int32_t>(value));
        return Done;
    }
    return assignDouble(static_cast<double>(value));
}

int Field4::assign(std::string_view bytes)
{
    switch (m_type) {
    case 'B':
    case 'I':
    case 'N':
    case 'F':
        return assignDouble(NumberIn(bytes));
    case '7':
    case 'T':
        return assignDateTime(bytes);
    case 'W':
        return assignWide(WideText(bytes));
    case 'M':
    case 'X':
        m_table->table().AssignMemo(m_index, bytes);
        return Done;
    default: {
        char* field = m_table->table().ChangeBuffer() + m_offset;
        const auto length = static_cast<size_t>(m_length);
        const size_t fits = LengthThatFits(bytes, length);
        std::copy_n(bytes.data(), fits, field);
        std::fill_n(field + fits, length - fits, ' ');
        return Done;
    }
    }
}

int Field4::assignField(const Field4& other)
{
    const bool hasNumber = std::string_view("BINFL").find(other.m_type) != std::string_view::npos;
    const bool hasTime = other.m_type == '7' || other.m_type == 'T';
    if (hasTime && (m_type == '7' || m_type == 'T')) {
        const auto time = Private::Load<uint64_t>(other.ptr());
        Private::Store(m_table->table().ChangeBuffer() + m_offset, time);
        return Done;
    }
    if (hasNumber || hasTime)
        return assignDouble(other.asDouble());
    if (other.m_type == 'W' && m_type == 'W') {
        std::u16string text(static_cast<size_t>(other.m_length) / 2, u' ');
        std::memcpy(text.data(), other.ptr(), text.size() * 2);
        return assignWide(text);
    }
    const std::string text(other.m_table->table().MemoOf(other.m_index));
    return assign(text);
}

int Field4::assignDateTime(std::string_view text)
{
    constexpr std::string_view pattern = "YYYYMMDDhh:mm:ss.ttt";
    if (m_type != '7' && m_type != 'T')
        return assign(text);
    const auto part = [&](char letter) {
        const size_t from = pattern.find(letter);
        const size_t end = std::min(pattern.find_last_of(letter) + 1, text.size());
        int number = 0;
        if (from < end)
            std::from_chars(text.data() + from, text.data() + end, number);
        return number;
    };
    const int year = part('Y');
    const int32_t day = year == 0 ? 0 : Private::JulianDay(year, part('M'), part('D'));
    const int32_t milliseconds = ((part('h') * 60 + part('m')) * 60 + part('s')) * 1000 + part('t');
    char* field = m_table->table().ChangeBuffer() + m_offset;
    Private::Store(field, day);
    Private::Store(field + sizeof day, milliseconds);
    return Done;
}

int Field4::assignWide(std::u16string_view text)
{
    if (m_type != 'W') {
        std::string utf8;
        Private::AppendWide(utf8, reinterpret_cast<const char*>(text.data()), static_cast<int>(text.size() * 2));
        return assign(utf8);
    }
    size_t room = static_cast<size_t>(m_length) / 2;
    if (text.size() > room && room > 0 && (text[room] & 0xFC00) == 0xDC00)
        --room; // not the half of a letter
    std::u16string padded(text.substr(0, room));
    padded.resize(static_cast<size_t>(m_length) / 2, u' ');
    std::memcpy(m_table->table().ChangeBuffer() + m_offset, padded.data(), padded.size() * 2);
    return Done;
}

int Field4::memoAssign(std::string_view bytes)
{
    return assign(bytes);
}

std::string_view Field4::memo()
{
    return m_table->table().MemoOf(m_index);
}

} // namespace xbase
