#include "Common/Catalog/Interfaces/Search/PhraseFilter.h"

#include "Common/Catalog/Records/QueryPhraseOper.h"
#include "Common/Catalog/Tables/ClockTimes.h"
#include "Common/Catalog/Tables/FieldAccess.h"

#include <QDateTime>
#include <QTimeZone>

#include <fmt/format.h>

#include <algorithm>

using enum CatalogResult;
using enum typQueryPhraseOper;

namespace {

// The separator of several values; it can't occur in one.
constexpr QChar s_separator(u'\x04');

// As many as the phrase has separators and one; missing ones are empty.
QStringList GetAllValues(const CDBQueryPhraseRec& phrase)
{
    QStringList values = phrase.GetValues();
    while (values.size() < phrase.ValueText.count(s_separator) + 1)
        values.append(QString());
    return values;
}

typQueryPhraseOper OperOf(const CDBQueryPhraseRec& phrase)
{
    return static_cast<typQueryPhraseOper>(phrase.Operator);
}

bool HasEmpty(const QStringList& values)
{
    return std::ranges::any_of(values, [](const QString& value) { return value.isEmpty(); });
}

// "(" first connective second ... ")"
template<class Make>
std::string Join(const QStringList& values, const char* connective, Make&& make)
{
    std::string joined = "(";
    for (const QString& value : values)
        joined += (joined.size() > 1 ? connective : "") + make(value);
    return joined + ')';
}

bool IsNull(const QString& value)
{
    return value.compare(u"NULL", Qt::CaseInsensitive) == 0;
}

bool IsNumber(const QString& value)
{
    QStringView digits(value);
    if (digits.startsWith(u'-') || digits.startsWith(u'+'))
        digits = digits.mid(1);
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    const auto points = std::ranges::count(digits, QChar(u'.'));
    return digits.size() > points && points <= 1
        && std::ranges::all_of(digits, [&](QChar c) { return c == u'.' || isDigit(c); });
}

CatalogResult MakeNumberFilter(const CDBQueryPhraseRec& phrase, const std::string& column, std::string& filter)
{
    const QStringList values = GetAllValues(phrase);
    const typQueryPhraseOper oper = OperOf(phrase);
    const bool isRange = oper == Between || oper == InLast;
    if (!std::ranges::all_of(values, [&](const QString& each) { return IsNumber(each) || (isRange && IsNull(each)); }))
        return BadPhrase;
    const auto compare = [&](const char* op) {
        return
            [&column, op](const QString& value) { return fmt::format("({} {} {})", column, op, value.toStdString()); };
    };
    if (isRange) {
        if (values.size() % 2)
            return BadPhrase;
        std::string ranges;
        for (qsizetype i = 0; i < values.size(); i += 2) {
            std::string range;
            if (!IsNull(values[i]))
                range = compare(">=")(values[i]);
            if (!IsNull(values[i + 1]))
                AppendCondition(range, compare("<=")(values[i + 1]));
            if (range.empty())
                return BadPhrase;
            AppendCondition(ranges, '(' + range + ')', ".OR.");
        }
        filter = '(' + ranges + ')';
        return Success;
    }
    if (oper == Equal || oper == AnyOf) {
        filter = Join(values, ".OR.", compare("="));
        return Success;
    }
    if (oper == NotEqual) {
        filter = Join(values, ".AND.", compare("<>"));
        return Success;
    }
    if (oper < Less || oper > AtLeast || values.size() != 1)
        return BadPhrase;
    filter = compare(oper == Less ? "<" : oper == AtMost ? "<=" : oper == Greater ? ">" : ">=")(values[0]);
    return Success;
}

std::string ConstantInCapitals(const QString& value)
{
    return QuoteForExpression(QString::fromStdString(UpperUtf8(value)));
}

CatalogResult MakeTextFilter(
    const CDBQueryPhraseRec& phrase, int32_t size, const std::string& column, std::string& filter)
{
    const typQueryPhraseOper oper = OperOf(phrase);
    const QStringList values = GetAllValues(phrase);
    const auto compare = [&](const char* op) {
        return [=, &column](const QString& value) {
            return fmt::format("(UPPER({}) {} PADR({},{}))", column, op, ConstantInCapitals(value), 2 * size);
        };
    };
    switch (oper) {
    case Equal:
    case AnyOf:
        filter = Join(values, ".OR.", compare("="));
        return Success;
    case NotEqual:
        filter = Join(values, ".AND.", compare("<>"));
        return Success;
    case Contains:
    case BeginsWith:
        if (HasEmpty(values))
            return BadPhrase;
        filter = Join(values, ".OR.", [&](const QString& value) {
            return oper == Contains ? fmt::format("({} $ UPPER({}))", ConstantInCapitals(value), column)
                                    : fmt::format("(UPPER({}) = {})", column, ConstantInCapitals(value));
        });
        return Success;
    case Between:
    case InLast:
        if (values.size() != 2)
            return BadPhrase;
        filter = '(' + compare(">=")(values[0]) + " .AND. " + compare("<=")(values[1]) + ')';
        return Success;
    default:
        break;
    }
    if (oper < Less || oper > AtLeast || values.size() != 1)
        return BadPhrase;
    // Of texts, catalogs mean "after" by AtMost, and "up to" by Greater.
    const char* const sign = oper == Less ? "<" : oper == AtMost ? ">" : oper == Greater ? "<=" : ">=";
    if (values[0].isEmpty() && *sign == '<')
        return BadPhrase;
    filter = compare(sign)(values[0]);
    return Success;
}

// A memo has no fixed width: a character behind both sides keeps "sun" from being equal to "sunset". The capital of ı
// has a byte less, which UPPER fills with a blank at the end: there, blanks don't count.
CatalogResult MakeMemoFilter(const CDBQueryPhraseRec& phrase, const std::string& column, std::string& filter)
{
    const typQueryPhraseOper oper = OperOf(phrase);
    const QStringList values = GetAllValues(phrase);
    const std::string text = fmt::format("TRIM(UPPER({}))+'\x04'", column);
    const auto compare = [&](const char* op) {
        return [&text, op](QString value) {
            while (value.endsWith(u' '))
                value.chop(1);
            return fmt::format("({} {} {})", text, op, ConstantInCapitals(value + s_separator));
        };
    };
    if ((oper == Contains || oper == BeginsWith) && HasEmpty(values))
        return BadPhrase;
    switch (oper) {
    case Equal:
    case AnyOf:
        filter = Join(values, ".OR.", compare("="));
        return Success;
    case NotEqual:
        filter = Join(values, ".AND.", compare("<>"));
        return Success;
    case Contains:
        filter = Join(values, ".OR.",
            [&](const QString& value) { return fmt::format("({} $ UPPER({}))", ConstantInCapitals(value), column); });
        return Success;
    case BeginsWith:
        filter = Join(values, ".OR.",
            [&](const QString& value) { return fmt::format("({} = {})", text, ConstantInCapitals(value)); });
        return Success;
    default:
        return BadPhrase;
    }
}

CatalogResult MakeDateFilter(const CDBQueryPhraseRec& phrase, const std::string& column, std::string& filter)
{
    FileTime from = phrase.FirstDate;
    FileTime to = phrase.SecondDate;
    const bool both = !IsFileTimeEmpty(from) && !IsFileTimeEmpty(to);
    switch (OperOf(phrase)) {
    case AtMost: // up to the only date
        if (!both)
            to = IsFileTimeEmpty(to) ? std::exchange(from, FileTime::None) : to;
        break;
    case AtLeast: // from the only date on
        if (!both)
            from = IsFileTimeEmpty(from) ? std::exchange(to, FileTime::None) : from;
        break;
    case Between:
        break;
    case InLast: { // the last time of this length
        const uint64_t span = static_cast<uint64_t>(to) - static_cast<uint64_t>(from);
        constexpr int64_t ticksPerSecond = 10'000'000;
        const int64_t ahead = IsStoredAsUtc(column) ? 0 : QDateTime::currentDateTime().offsetFromUtc() * ticksPerSecond;
        to = static_cast<FileTime>(static_cast<int64_t>(GetCurrentFileTime()) + ahead);
        from = static_cast<FileTime>(static_cast<uint64_t>(to) - std::min(span, static_cast<uint64_t>(to)));
        filter = DateTimeRangeFilter(column, from, to);
        return Success;
    }
    default:
        return BadPhrase;
    }
    from = ClockToStored(column, from);
    to = ClockToStored(column, to);
    filter = DateTimeRangeFilter(column, from, to);
    return Success;
}

CDBFieldSetFieldRec MakeNamedField(const char* column, FieldKind kind, int32_t size = 0)
{
    return {.COL_NAME = column, .DATA_TYPE = kind, .SIZE = size};
}

} // namespace

void AppendCondition(std::string& filter, const std::string& condition, const char* connective)
{
    if (!filter.empty() && !condition.empty())
        filter += connective;
    filter += condition;
}

const CDBFieldSetFieldRec* FindNamedField(const std::string& name)
{
    static const std::vector<std::pair<std::string, CDBFieldSetFieldRec>> s_fields{
        {"CRC", MakeNamedField("CRC", FieldKind::Integer)},
        {"NAME", MakeNamedField("NAME", FieldKind::String, 260)},
        {"FOLDERID", MakeNamedField("FOLDER_ID", FieldKind::ID)},
        {"ASSETID", MakeNamedField("ASSET_ID", FieldKind::ID)},
        {"FILETYPEID", MakeNamedField("FILE_TP_ID", FieldKind::ID)},
        {"SORTORDER", MakeNamedField("SORT_ORDER", FieldKind::Integer)},
        {"ASSETTYPEID", MakeNamedField("ASST_TP_ID", FieldKind::ID)},
    };
    const std::string wanted = UpperUtf8(QString::fromStdString(name));
    const auto found = std::ranges::find(s_fields, wanted, &std::pair<std::string, CDBFieldSetFieldRec>::first);
    return found == s_fields.end() ? nullptr : &found->second;
}

CatalogResult MakePhraseFilter(
    const CDBQueryPhraseRec& phrase, FieldKind kind, int32_t size, const std::string& column, std::string& filter)
{
    switch (kind) {
    case FieldKind::Integer:
    case FieldKind::ID:
    case FieldKind::Double:
    case FieldKind::SingleLookupList:
        return MakeNumberFilter(phrase, column, filter);
    case FieldKind::Rational:
        CATALOG_TRY(MakeNumberFilter(phrase, column, filter));
        if (OperOf(phrase) != NotEqual) // a picture that doesn't say how high it was taken wasn't taken at 0 m
            AppendCondition(filter, fmt::format("({}-D <> 0)", column));
        return Success;
    case FieldKind::Boolean:
        if (OperOf(phrase) != Equal && OperOf(phrase) != NotEqual)
            return BadPhrase;
        filter = fmt::format("({} {} 1)", column, OperOf(phrase) == Equal ? "=" : "<>"); // never set is "no", too
        return Success;
    case FieldKind::DateTime:
        return MakeDateFilter(phrase, column, filter);
    case FieldKind::String:
        return MakeTextFilter(phrase, size, column, filter);
    case FieldKind::Memo:
        return MakeMemoFilter(phrase, column, filter);
    case FieldKind::BinaryMemo:
    case FieldKind::MultiLookupList:
    case FieldKind::MultiStringList:
        return BadPhrase;
    }
    return BadPhrase;
}

CatalogResult ReadItemPhrase(const CDBQueryPhraseRec& phrase, CItemPhrase& items)
{
    if (OperOf(phrase) != AnyOf && OperOf(phrase) != AllOf)
        return BadPhrase;
    items.every = OperOf(phrase) == AllOf;
    for (const QString& value : GetAllValues(phrase)) {
        const int64_t id = value.toLongLong();
        if (id == 0)
            return BadPhrase;
        items.itemIDs.Add(id);
    }
    return Success;
}
