#include "Products/Mirell/SearchRules/CSearchProperty.h"

#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/ThemeLib/Controls/TypedNumber.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QRegularExpression>

using enum typQueryPhraseOper;
using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

CSearchProperty::Kind CSearchProperty::KindOf(METADATA_TAG field)
{
    if (field == MDSF_DB_KEYWORDS)
        return Kind::Text; // people type them
    switch (GetFieldInfo(field).kind) {
    case FieldKind::Integer:
        return Kind::Integer;
    case FieldKind::Double:
        return Kind::Double;
    case FieldKind::Boolean:
        return Kind::YesNo;
    case FieldKind::DateTime:
        return Kind::Date;
    case FieldKind::String:
    case FieldKind::Memo:
        return Kind::Text;
    case FieldKind::SingleLookupList:
    case FieldKind::MultiLookupList:
    case FieldKind::MultiStringList:
        return Kind::List;
    case FieldKind::Rational:
        return Kind::Rational;
    default:
        return Kind::None;
    }
}

CSearchProperty::CSearchProperty(METADATA_TAG field)
    : m_field(field)
    , m_kind(KindOf(field))
{
    SetDays(1);
    const auto operators = GetOperators();
    oper = operators.empty() ? Equal : operators.front();
}

QString CSearchProperty::GetDisplayName() const
{
    const QString name = CMetadataFieldDefn::GetBuiltIn(m_field).GetDisplayName();
    const int unit = m_field == MDSF_FILE_SIZE ? orv::TextId(1344, "(bytes)")
        : m_field == MDSF_MEDIA_LENGTH         ? orv::TextId(1345, "(seconds)")
                                               : 0;
    return unit ? u"%1 %2"_s.arg(name, Str(unit)) : name;
}

std::vector<typQueryPhraseOper> CSearchProperty::GetOperators() const
{
    switch (m_kind) {
    case Kind::Integer:
    case Kind::Double:
    case Kind::Rational:
        return {Equal, NotEqual, Less, AtMost, Greater, AtLeast, Between};
    case Kind::YesNo:
        return {Equal};
    case Kind::Date:
        return {AtMost, AtLeast, Between, InLast};
    case Kind::Text:
        if (m_field == MDSF_DB_KEYWORDS)
            return {Equal, AnyOf, Contains, BeginsWith};
        return {Equal, NotEqual, AnyOf, Contains, BeginsWith};
    case Kind::List:
        if (IsMultiValue(GetFieldInfo(m_field).kind))
            return {AnyOf, AllOf};
        return {AnyOf};
    case Kind::None:
        break;
    }
    return {};
}

QString CSearchProperty::GetOperatorText(typQueryPhraseOper which) const
{
    constexpr int firstText = orv::TextId(1225, "is");
    if (m_kind == Kind::Date && which == AtMost)
        return Str(1327, "is on or before");
    if (m_kind == Kind::Date && which == AtLeast)
        return Str(1328, "is on or after");
    if (which == InLast)
        return Str(23462, "is in the last");
    return Str(firstText + static_cast<int>(which) - 1);
}

bool CSearchProperty::HasValue() const
{
    switch (m_kind) {
    case Kind::Text:
        return !text.trimmed().isEmpty();
    case Kind::List:
        return !chosen.empty();
    case Kind::Rational:
        return rationals[0].denominator != 0 && (oper != Between || rationals[1].denominator != 0);
    case Kind::Date:
        return (oper == AtMost || dates[0] != orv::FileTime::None)
            && (oper == AtLeast || dates[1] != orv::FileTime::None);
    default:
        return true;
    }
}

bool CSearchProperty::CanBeAsked() const
{
    return HasValue() || (m_kind == Kind::Text && m_field != MDSF_DB_KEYWORDS && (oper == Equal || oper == NotEqual));
}

int CSearchProperty::GetDays() const
{
    constexpr double secondsPerDay = 24 * 60 * 60;
    const auto seconds = static_cast<double>(orv::ToQDateTime(dates[0]).secsTo(orv::ToQDateTime(dates[1])));
    return std::max(1, static_cast<int>(std::lround(seconds / secondsPerDay)));
}

void CSearchProperty::SetDays(int days)
{
    const QDate today = QDate::currentDate();
    dates = {orv::ToFileTime({today.addDays(1 - days), QTime(0, 0), Qt::UTC}),
        orv::ToFileTime({today, QTime(23, 59, 59), Qt::UTC})};
}

namespace {

double ToDouble(const Rational& value)
{
    return static_cast<double>(value.numerator) / value.denominator;
}

// All digits: the catalog compares exactly, and 1/60 s is to be found.
QString ToText(double number)
{
    return QString::number(number, 'f', QLocale::FloatingPointShortest);
}

} // namespace

QString CSearchProperty::Describe(const QString& chosenText) const
{
    if (m_kind == Kind::YesNo)
        return u"%1: %2"_s.arg(GetDisplayName(), Str(yes ? TextId(22150, "Yes") : TextId(22151, "No")));
    const auto value = [&](size_t i) {
        switch (m_kind) {
        case Kind::Date:
            return orv::FormatDateTime(orv::ToQDateTime(dates[i]).toUTC(), orv::DateTimePart::Date);
        case Kind::Rational:
            return FractionToText(rationals[i]);
        case Kind::Text:
            return u"“%1”"_s.arg(text);
        case Kind::List:
            return chosenText;
        default:
            return ToText(numbers[i]);
        }
    };
    const QString values = oper == InLast
        ? u"%1 %2"_s.arg(GetDays()).arg(Str(GetDays() == 1 ? TextId(23463, "day") : TextId(23464, "days")))
        : oper == Between ? u"%1 %2 %3"_s.arg(value(0), Str(1221, "and"), value(1))
                          : value(m_kind == Kind::Date && oper == AtMost);
    return u"%1 %2 %3"_s.arg(GetDisplayName(), GetOperatorText(oper), values);
}

void CSearchProperty::Normalize()
{
    if (oper != Between && oper != InLast)
        return;
    numbers[1] = std::max(numbers[0], numbers[1]);
    dates[1] = std::max(dates[0], dates[1]);
    if (m_kind == Kind::Rational && HasValue() && ToDouble(rationals[1]) < ToDouble(rationals[0]))
        rationals[1] = rationals[0];
}

std::optional<CDBQueryPhraseRec> CSearchProperty::BuildPhrase(const CMetadataHandler& fields) const
{
    const int64_t id = fields.GetCatalogFieldID(m_field);
    if (id == 0 || (m_kind == Kind::Rational && !HasValue()))
        return {};
    CDBQueryPhraseRec phrase{.FieldName = std::to_string(id), .Operator = static_cast<int>(oper)};
    const auto addNumbers = [&](double first, double second) {
        phrase.AddValue(ToText(first));
        if (oper == Between)
            phrase.AddValue(ToText(second));
    };
    switch (m_kind) {
    case Kind::Integer:
        // "Less than two stars" means one star: pictures without a rating are none of these.
        if (m_field == MDSF_DB_RATING && (oper == Less || oper == AtMost) && numbers[0] > 1) {
            phrase.Operator = static_cast<int>(Between);
            phrase.AddValue(QStringLiteral("1"));
            phrase.AddValue(ToText(numbers[0] - (oper == Less)));
        } else if (m_field == MDSF_DB_RATING && (oper == Less || oper == AtMost) && numbers[0] == 1) {
            phrase.Operator = static_cast<int>(Equal);
            phrase.AddValue(QString::number(oper == AtMost));
        } else {
            addNumbers(numbers[0], numbers[1]);
        }
        break;
    case Kind::Double:
        addNumbers(numbers[0], numbers[1]);
        break;
    case Kind::Rational:
        addNumbers(ToDouble(rationals[0]), ToDouble(rationals[1]));
        break;
    case Kind::YesNo:
        phrase.Operator = static_cast<int>(yes ? Equal : NotEqual);
        break;
    case Kind::Date:
        phrase.FirstDate = oper == AtMost ? dates[1] : dates[0];
        if (oper == Between || oper == InLast)
            phrase.SecondDate = dates[1];
        break;
    case Kind::Text:
        for (const QString& value : oper == AnyOf ? SplitIntoWords(text) : QStringList(text))
            phrase.AddValue(value);
        break;
    case Kind::List:
        for (const int64_t item : chosen)
            phrase.AddValue(QString::number(item));
        break;
    case Kind::None:
        return {};
    }
    return phrase;
}

namespace {

Rational ToRational(double value)
{
    // Older rules have six digits. But "0.333" isn't 1/3: the catalog would find other pictures.
    constexpr double lastDigit = 1e-6;
    if (const double inverse = 1 / value; value > 0 && value < 1 && std::abs(inverse - std::round(inverse)) < 0.01
        && std::abs(1 / std::round(inverse) - value) < lastDigit)
        return {1, static_cast<int32_t>(std::round(inverse))};
    // A decimal if it is one, else the simplest fraction: 2/3 must not come back as 0.667, which no picture has.
    constexpr int32_t mostParts = 10'000;
    const auto inParts = [value](int32_t parts) {
        constexpr double largest = std::numeric_limits<int32_t>::max();
        return Rational{static_cast<int32_t>(std::clamp(std::round(value * parts), -largest, largest)), parts};
    };
    for (int32_t parts = 1; parts <= mostParts; parts *= 10)
        if (ToDouble(inParts(parts)) == value)
            return inParts(parts);
    int32_t parts = 2;
    while (parts < mostParts && ToDouble(inParts(parts)) != value)
        ++parts;
    return inParts(parts);
}

} // namespace

std::optional<CSearchProperty> CSearchProperty::FromPhrase(
    const CDBQueryPhraseRec& phrase, const CMetadataHandler& fields)
{
    const METADATA_TAG field = fields.TagFromCatalogFieldID(std::atoll(phrase.FieldName.c_str()));
    if (field < 0 || KindOf(field) == Kind::None)
        return {};
    CSearchProperty rule(field);
    const auto oper = static_cast<typQueryPhraseOper>(phrase.Operator);
    if (rule.m_kind == Kind::YesNo) {
        rule.yes = oper == Equal;
        return rule;
    }
    if (std::ranges::count(rule.GetOperators(), oper) == 0)
        return {};
    rule.oper = oper;
    const QStringList values = phrase.GetValues();
    switch (rule.m_kind) {
    case Kind::Date:
        rule.dates[oper == AtMost ? 1 : 0] = phrase.FirstDate;
        if (oper == Between || oper == InLast)
            rule.dates[1] = phrase.SecondDate;
        break;
    case Kind::Text:
        for (const QString& value : values)
            rule.text += (rule.text.isEmpty() ? u""_s : u" "_s)
                + (oper == AnyOf && SplitIntoWords(value).size() > 1 ? u'"' + value + u'"' : value);
        break;
    case Kind::List:
        for (const QString& value : values)
            rule.chosen.push_back(value.toLongLong());
        break;
    default:
        for (size_t i = 0; i < rule.numbers.size() && i < static_cast<size_t>(values.size()); ++i) {
            rule.numbers[i] = values[static_cast<qsizetype>(i)].toDouble();
            if (rule.m_kind == Kind::Rational)
                rule.rationals[i] = ToRational(rule.numbers[i]);
        }
    }
    if (rule.m_kind == Kind::Rational)
        rule.numbers = {};
    return rule;
}

bool CSearchProperty::operator==(const CSearchProperty& other) const
{
    const auto same = [](const Rational& a, const Rational& b) {
        return a.numerator == b.numerator && a.denominator == b.denominator;
    };
    return m_field == other.m_field && oper == other.oper && numbers == other.numbers && dates == other.dates
        && text == other.text && chosen == other.chosen && unknown == other.unknown && yes == other.yes
        && same(rationals[0], other.rationals[0]) && same(rationals[1], other.rationals[1]);
}

Rational FractionFromText(const QString& text)
{
    bool isNumber = false;
    if (text.contains(u'/')) {
        const int numerator = text.section(u'/', 0, 0).toInt(&isNumber);
        return isNumber ? Rational{numerator, text.section(u'/', 1).toInt()} : Rational{0, 0};
    }
    const TypedNumber typed = ReadTypedNumber(text, {.decimals = 4});
    const int digits = (typed.whole + typed.fraction).toInt(&isNumber);
    return isNumber ? Rational{typed.isNegative ? -digits : digits, int32_t(std::pow(10, typed.fraction.size()))}
                    : Rational{0, 0};
}

QString FractionToText(const Rational& value)
{
    if (value.denominator == 0)
        return {};
    const bool isDecimal = value.denominator == 1
        || (value.numerator != 1 && 10000 % value.denominator == 0 && value.denominator % 10 == 0);
    return isDecimal
        ? ToText(static_cast<double>(value.numerator) / value.denominator).replace(u'.', QLocale().decimalPoint())
        : u"%1/%2"_s.arg(value.numerator).arg(value.denominator);
}

QStringList SplitIntoWords(const QString& text)
{
    static const QRegularExpression s_word(QStringLiteral("\"([^\"]+)\"|([^\\s,;]+)"));
    QStringList words;
    for (auto match = s_word.globalMatch(text); match.hasNext();) {
        const auto word = match.next();
        words.append(word.captured(word.capturedStart(1) >= 0 ? 1 : 2));
    }
    return words;
}
