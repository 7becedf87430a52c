#include "Common/XBase/Private/Expression.h"

#include "Common/Base/UpperCase.h"
#include "Common/Base/Utf8.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

namespace xbase::Private {

namespace {

uint32_t WithoutBlanks(const char* text, uint32_t length)
{
    while (length >= 8 && Load<uint64_t>(text + length - 8) == 0x2020202020202020)
        length -= 8;
    while (length > 0 && text[length - 1] == ' ')
        --length;
    return length;
}

bool IsAscii(std::string_view text)
{
    unsigned char all = 0;
    for (const char c : text)
        all |= static_cast<unsigned char>(c);
    return all < 0x80;
}

Value TextValue(const char* text, size_t length)
{
    const auto bytes = static_cast<uint32_t>(length);
    return {.number = 0, .text = text, .length = bytes, .width = bytes};
}

Value NumberValue(double number)
{
    return {.number = number, .text = nullptr, .length = 0, .width = 0};
}

double DecimalNumber(const char* text, int length)
{
    while (length > 0 && (*text == ' ' || *text == '+')) {
        ++text;
        --length;
    }
    double number = 0;
    std::from_chars(text, text + length, number); // leaves 0 when there is none
    return number;
}

double DateNumber(const char* digits)
{
    int parts[3] = {};
    std::from_chars(digits, digits + 4, parts[0]);
    std::from_chars(digits + 4, digits + 6, parts[1]);
    std::from_chars(digits + 6, digits + 8, parts[2]);
    return parts[0] == 0 ? 0 : JulianDay(parts[0], parts[1], parts[2]) * MillisecondsOfDay;
}

int Order(double left, double right)
{
    return (left > right) - (left < right);
}

bool Compares(char comparison, int order)
{
    switch (comparison) {
    case '=':
        return order == 0;
    case '#':
        return order != 0;
    case '<':
        return order < 0;
    case 'l':
        return order <= 0;
    case '>':
        return order > 0;
    default:
        return order >= 0;
    }
}

// Whether the needle, with its blanks, lies in the hay, with its blanks.
bool Contains(const Value& needle, const Value& hay)
{
    if (needle.width == 0 || needle.width > hay.width)
        return false;
    const std::string_view wanted(needle.text, WithoutBlanks(needle.text, needle.length));
    const std::string_view text(hay.text, WithoutBlanks(hay.text, hay.length));
    for (size_t at = FindText(text, wanted); at != std::string_view::npos && at + needle.width <= hay.width;
         at = FindText(text, wanted, at + 1)) {
        const std::string_view behind = text.substr(at + wanted.size(), needle.width - wanted.size());
        if (behind.find_first_not_of(' ') == std::string_view::npos)
            return true;
    }
    return false;
}

} // namespace

void AppendWide(std::string& utf8, const char* wide, int bytes)
{
    for (int i = 0; i + 1 < bytes; i += 2) {
        char32_t letter = Load<uint16_t>(wide + i);
        if ((letter & 0xFC00) == 0xD800 && i + 3 < bytes && (Load<uint16_t>(wide + i + 2) & 0xFC00) == 0xDC00) {
            letter = 0x10000 + ((letter & 0x3FF) << 10) + (Load<uint16_t>(wide + i + 2) & 0x3FF);
            i += 2;
        }
        orv::AppendUtf8(utf8, letter);
    }
}

size_t FindText(std::string_view text, std::string_view wanted, size_t from)
{
    constexpr size_t brief = 64; // memmem prepares a table first, which only pays for longer ones
    if (text.size() <= brief || from >= text.size())
        return text.find(wanted, from);
    const auto* found
        = static_cast<const char*>(memmem(text.data() + from, text.size() - from, wanted.data(), wanted.size()));
    return found ? static_cast<size_t>(found - text.data()) : std::string_view::npos;
}

int CompareTexts(const Value& left, const Value& right)
{
    uint32_t width = std::min(left.width, right.width);
    if (width == 0)
        width = std::max(left.width, right.width);
    const uint32_t leftLength = std::min(left.length, width);
    const uint32_t rightLength = std::min(right.length, width);
    const uint32_t both = std::min(leftLength, rightLength);
    if (const int order = both > 0 ? std::memcmp(left.text, right.text, both) : 0; order != 0)
        return order;

    // The shorter one goes on with blanks.
    const bool isLeft = leftLength > rightLength;
    const char* rest = isLeft ? left.text : right.text;
    for (uint32_t i = both; i < std::max(leftLength, rightLength); ++i)
        if (rest[i] != ' ')
            return (static_cast<unsigned char>(rest[i]) > ' ') == isLeft ? 1 : -1;
    return 0;
}

int32_t JulianDay(int year, int month, int day)
{
    // Counts from March, so the leap day is the last one of the year.
    const int fromMarch = month > 2 ? month - 3 : month + 9;
    const int64_t years = month > 2 ? year : year - 1;
    const int64_t era = (years >= 0 ? years : years - 399) / 400;
    const int64_t yearOfEra = years - era * 400;
    const int64_t dayOfYear = (153 * fromMarch + 2) / 5 + day - 1;
    return static_cast<int32_t>(
        era * 146'097 + yearOfEra * 365 + yearOfEra / 4 - yearOfEra / 100 + dayOfYear + 1'721'120);
}

double StoredTime(const char* field)
{
    constexpr int32_t blanks = 0x20202020;
    const auto day = Load<int32_t>(field);
    const auto milliseconds = Load<int32_t>(field + 4);
    return (day == blanks ? 0 : day) * MillisecondsOfDay + (milliseconds == blanks ? 0 : milliseconds);
}

void MakeNumberKey(double number, uint8_t* key)
{
    auto bits = Load<uint64_t>(&number);
    constexpr uint64_t sign = uint64_t{1} << 63;
    if (number == 0)
        bits = 0; // also of -0
    bits = bits & sign ? ~bits : bits | sign;
    Store(key, Swapped(bits));
}

double NumberOfKey(const uint8_t* key)
{
    constexpr uint64_t sign = uint64_t{1} << 63;
    auto bits = Swapped(Load<uint64_t>(key));
    bits = bits & sign ? bits & ~sign : ~bits;
    return Load<double>(&bits);
}

KeyFormat Expression::Format() const
{
    if (m_kind == Kind::Text)
        return {std::min(m_width, LongestKey), ' '};
    if (m_kind == Kind::Logical)
        return {1, ' '};
    return {8, 0};
}

void Expression::MakeKey(const Row* rows, uint8_t* key) const
{
    // Most tags hold one number as it stands in the row.
    if (const Step& step = m_steps.front(); m_steps.size() == 1 && rows[step.source].bytes) {
        const char* field = rows[step.source].bytes + step.a;
        if (step.what == Do::Double)
            return MakeNumberKey(Load<double>(field), key);
        if (step.what == Do::Integer)
            return MakeNumberKey(Load<int32_t>(field), key);
    }
    const Value value = Evaluate(rows);
    if (m_kind == Kind::Logical) {
        *key = value.number != 0 ? 'T' : 'F';
    } else if (m_kind != Kind::Text) {
        MakeNumberKey(value.number, key);
    } else {
        const auto width = static_cast<size_t>(std::min(m_width, LongestKey));
        const size_t length = std::min<size_t>(value.length, width);
        std::copy_n(value.text, length, key);
        std::fill_n(key + length, width - length, ' ');
    }
}

bool Expression::Differs(const char* before, const char* after) const
{
    return std::ranges::any_of(m_fields, [&](const FieldPlace& field) {
        return std::memcmp(before + field.offset, after + field.offset, static_cast<size_t>(field.length)) != 0;
    });
}

bool Expression::UsesOtherRows() const
{
    return std::ranges::any_of(m_fields, [](const FieldPlace& field) { return field.source != 0; });
}

bool Expression::ReadsMemos() const
{
    return std::ranges::any_of(m_steps, [](const Step& step) { return step.what == Do::MemoField; });
}

Value Expression::Evaluate(const Row* rows) const
{
    m_room = m_roomUsed = 0;
    return Run(0, m_steps.size(), rows);
}

char* Expression::Room(size_t length) const
{
    while (m_room < m_rooms.size() && m_roomUsed + length > m_roomSizes[m_room]) {
        ++m_room;
        m_roomUsed = 0;
    }
    if (m_room == m_rooms.size()) {
        constexpr size_t usual = 4096;
        m_roomSizes.push_back(std::max(length, usual));
        m_rooms.push_back(std::make_unique<char[]>(m_roomSizes.back())); // NOLINT: a plain piece of memory
    }
    char* room = m_rooms[m_room].get() + m_roomUsed;
    m_roomUsed += length;
    return room;
}

Value Expression::Run(size_t from, size_t to, const Row* rows) const
{
    Value values[s_mostValues + 1]; // each is written before it is read; the first one is never used
    Value* top = values;
    for (size_t at = from; at < to; ++at) {
        const Step& step = m_steps[at];
        const char* field = nullptr;
        if (step.what > Do::Constant && step.what <= Do::Deleted) {
            field = rows[step.source].bytes ? rows[step.source].bytes + step.a : nullptr;
            ++top;
            if (!field) {
                *top = TextValue("", 0);
                top->width = static_cast<uint32_t>(step.what == Do::TextField ? step.b : 0);
                continue;
            }
        }

        switch (step.what) {
        case Do::Constant:
            *++top = m_constants[static_cast<size_t>(step.a)];
            break;
        case Do::Double:
            *top = NumberValue(Load<double>(field));
            break;
        case Do::Integer:
            *top = NumberValue(static_cast<double>(Load<int32_t>(field)));
            break;
        case Do::Decimal:
            *top = NumberValue(DecimalNumber(field, step.b));
            break;
        case Do::TimeField:
            *top = NumberValue(StoredTime(field));
            break;
        case Do::DateField:
            *top = NumberValue(DateNumber(field));
            break;
        case Do::TextField:
            *top = TextValue(field, static_cast<size_t>(step.b));
            break;
        case Do::WideField: {
            m_text.clear();
            AppendWide(m_text, field, step.b);
            char* utf8 = Room(m_text.size());
            std::ranges::copy(m_text, utf8);
            *top = TextValue(utf8, m_text.size());
            top->width = static_cast<uint32_t>(step.b / 2 * 3);
            break;
        }
        case Do::LogicalField:
            *top = NumberValue(*field == 'T' || *field == 't' || *field == 'Y' || *field == 'y' ? 1.0 : 0.0);
            break;
        case Do::MemoField: {
            const auto memo = rows[step.source].memos->ReadMemo(field);
            *top = TextValue(memo.data(), memo.size());
            break;
        }
        case Do::Deleted:
            *top = NumberValue(*field == DeletedRow ? 1.0 : 0.0);
            break;
        case Do::Upper: {
            top->length = WithoutBlanks(top->text, top->length);
            const std::string_view text(top->text, top->length);
            char* upper = nullptr;
            if (IsAscii(text)) { // most names
                upper = Room(text.size());
                std::ranges::transform(
                    text, upper, [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; });
            } else {
                m_text.clear();
                orv::AppendUpper(m_text, text);
                top->length = std::min(static_cast<uint32_t>(m_text.size()), top->width);
                upper = Room(top->length);
                std::copy_n(m_text.data(), top->length, upper);
            }
            top->text = upper;
            break;
        }
        case Do::Left:
            top->width = std::min(top->width, static_cast<uint32_t>(step.a));
            top->length = std::min(top->length, top->width);
            break;
        case Do::PadRight:
            top->width = static_cast<uint32_t>(step.a);
            top->length = std::min(top->length, top->width);
            break;
        case Do::TrimLeft:
            while (top->length > 0 && *top->text == ' ') {
                ++top->text;
                --top->length;
                --top->width;
            }
            if (top->length == 0)
                top->width = 0;
            break;
        case Do::TrimRight:
            top->width = top->length = WithoutBlanks(top->text, top->length);
            break;
        case Do::StrZero: {
            const auto width = static_cast<size_t>(step.a);
            char* text = Room(width);
            char digits[32];
            const double rounded = std::round(top->number);
            const bool fits = std::abs(rounded) < 1e18; // false for what isn't a number, too
            const auto* end = fits
                ? std::to_chars(digits, digits + sizeof digits, std::abs(static_cast<int64_t>(rounded))).ptr
                : digits + sizeof digits;
            const auto count = static_cast<size_t>(end - digits);
            const bool negative = rounded < 0;
            if (!fits || count + negative > width) {
                std::fill_n(text, width, '*');
            } else {
                std::fill_n(text, width - count, '0');
                std::copy_n(digits, count, text + width - count);
                if (negative)
                    *text = '-';
            }
            *top = TextValue(text, width);
            break;
        }
        case Do::DateTime: {
            top -= 6;
            const auto part = [&](int i) { return std::clamp(top[i].number, -1e6, 1e6); };
            const bool empty = part(0) == 0 && part(1) == 0 && part(2) == 0;
            const double day = empty
                ? 0
                : JulianDay(static_cast<int>(part(0)), static_cast<int>(part(1)), static_cast<int>(part(2)));
            *top = NumberValue(
                day * MillisecondsOfDay + part(3) * 3'600'000 + part(4) * 60'000 + part(5) * 1000 + part(6));
            break;
        }
        case Do::Negate:
            top->number = -top->number;
            break;
        case Do::Add:
            --top;
            top->number += top[1].number;
            break;
        case Do::Subtract:
            --top;
            top->number -= top[1].number;
            break;
        case Do::Join: {
            --top;
            char* joined = Room(top->width + top[1].length);
            std::copy_n(top->text, top->length, joined);
            std::fill_n(joined + top->length, top->width - top->length, ' ');
            std::copy_n(top[1].text, top[1].length, joined + top->width);
            const uint32_t width = top->width + top[1].width;
            *top = TextValue(joined, top->width + top[1].length);
            top->width = width;
            break;
        }
        case Do::CompareNumbers:
            --top;
            top->number = Compares(step.comparison, Order(top->number, top[1].number));
            break;
        case Do::CompareWithConstant:
            top->number
                = Compares(step.comparison, Order(top->number, m_constants[static_cast<size_t>(step.a)].number));
            break;
        case Do::CompareTexts:
            --top;
            top->number = Compares(step.comparison, Private::CompareTexts(*top, top[1]));
            break;
        case Do::Contains:
            --top;
            top->number = Private::Contains(*top, top[1]);
            break;
        case Do::Not:
            top->number = top->number == 0;
            break;
        case Do::SkipIfFalse:
        case Do::SkipIfTrue:
            if ((top->number != 0) == (step.what == Do::SkipIfTrue))
                at += static_cast<size_t>(step.a);
            else
                --top;
            break;
        }
    }
    return *top;
}

} // namespace xbase::Private
