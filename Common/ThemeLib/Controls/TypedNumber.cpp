#include "Common/ThemeLib/Controls/TypedNumber.h"

#include <QKeyEvent>

#include <algorithm>
#include <vector>

namespace {

constexpr int GroupDigits = 3;

bool IsGap(QChar c)
{
    return c.isSpace() || c == u'\'' || c == u'\u2019';
}

// "1 920", but not "10 15".
bool IsGroupAt(const QString& text, qsizetype at)
{
    const auto isDigit = [&](qsizetype i) { return i < text.size() && text[i].isDigit(); };
    return isDigit(at) && isDigit(at + 1) && isDigit(at + 2) && !isDigit(at + GroupDigits);
}

} // namespace

bool IsMinus(QChar c)
{
    return c == u'-' || c == u'\u2212';
}

bool IsNumberSign(QChar c, const QLocale& locale)
{
    return c == u'.' || c == u',' || c == locale.decimalPoint().front();
}

QString GetTypedText(const QKeyEvent& key, const QLocale& locale)
{
    const QString text = key.text();
    const bool isDecimalKey = key.modifiers() & Qt::KeypadModifier && (text == u"." || text == u",");
    return isDecimalKey ? locale.decimalPoint() : text;
}

std::optional<double> TypedNumber::GetValue() const
{
    bool isNumber = false;
    const double value = (whole + u'.' + fraction).toDouble(&isNumber);
    return isNumber ? std::optional(isNegative ? -value : value) : std::nullopt;
}

TypedNumber ReadTypedNumber(const QString& text, const NumberPlaces& places, const QLocale& locale)
{
    struct Sign {
        QChar sign;
        qsizetype digits; // before it
    };
    const auto isDigitAt = [&](qsizetype i) { return i < text.size() && text[i].isDigit(); };
    TypedNumber number;
    QString digits;
    std::vector<Sign> signs;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        if (c.isDigit())
            digits += QChar(u'0' + c.digitValue());
        else if (IsNumberSign(c, locale)) {
            const qsizetype group = signs.empty() ? GroupDigits : digits.size() - signs.back().digits;
            if (group == 0)
                continue; // pressed twice
            // India writes 1,92,000. Otherwise it is the next number of a list, or the end of a sentence.
            if (group != GroupDigits && !(group == 2 && c == signs.back().sign && c == locale.groupSeparator().front()))
                break;
            if (!digits.isEmpty() || isDigitAt(i + 1) || i + 1 == text.size())
                signs.push_back({c, digits.size()});
        } else if (digits.isEmpty() && signs.empty()) {
            number.isNegative = number.isNegative || IsMinus(c);
            continue;
        } else if (IsGap(c) && isDigitAt(i + 1) && (c == locale.groupSeparator().front() || IsGroupAt(text, i + 1)))
            continue;
        else
            break;
        number.typed += c;
    }
    number.whole = digits;
    if (signs.empty())
        return number;

    const QChar last = signs.back().sign;
    const auto isLast = [last](const Sign& each) { return each.sign == last; };
    const bool isSingle = signs.size() == 1;
    const bool isOwn = last == locale.decimalPoint().front() && places.decimals > 0;
    if (std::ranges::all_of(signs, isLast)) {
        const qsizetype before = signs.front().digits, after = digits.size() - signs.back().digits;
        const bool canGroup
            = before > 0 && before <= GroupDigits && !digits.startsWith(u'0') && (!isSingle || places.greatest >= 1000);
        number.mayGroup = canGroup && after <= GroupDigits;
        const bool areThousands = canGroup && after == GroupDigits;
        if (isSingle ? areThousands && !isOwn : areThousands || !isOwn)
            return number;
    }
    const qsizetype point = std::ranges::find_if(signs, isLast)->digits;
    number.hasPoint = true;
    number.whole = digits.left(point);
    number.fraction = digits.mid(point);
    return number;
}
