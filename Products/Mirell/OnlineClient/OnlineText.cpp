#include "Products/Mirell/OnlineClient/OnlineText.h"

#include "Common/Utils/QtValues.h"

#include <QRegularExpression>
#include <QTimeZone>

using namespace Qt::StringLiterals;

QString GetOnlineRootPath(const QString& userId)
{
    return OnlineRootPrefix.toString() + u'/' + userId;
}

bool IsOnlineName(QStringView name)
{
    // U+F700 to U+F7FF stand for bytes of local names that are no letters, a backslash among them.
    const auto isForeign = [](QChar c) {
        return c == u'/' || c == u'\\' || c.unicode() < 0x20 || (c.unicode() >= 0xF700 && c.unicode() <= 0xF7FF);
    };
    return !name.isEmpty() && name != u"." && name != u".." && std::ranges::none_of(name, isForeign);
}

std::optional<QString> ToProtocolPath(const QString& path, const QString& userId, bool isFolder)
{
    const QString root = GetOnlineRootPath(userId);
    if (userId.isEmpty() || !path.startsWith(root))
        return {};
    QString inner = path.sliced(root.size());
    if (inner.isEmpty() || inner == u"/")
        return u"/"_s;
    if (inner.endsWith(u'/'))
        inner.chop(1);
    if (!inner.startsWith(u'/') || !std::ranges::all_of(QStringView(inner).sliced(1).split(u'/'), &IsOnlineName))
        return {};
    const bool hasShortExtension = inner.size() >= 4 && inner[inner.size() - 4] == u'.';
    if (isFolder || !hasShortExtension)
        inner += u'/';
    return inner;
}

QString RemoveControls(QString text)
{
    static const QRegularExpression s_controls(uR"([\x00-\x08\x0B\x0C\x0E-\x1F\x{FFFE}\x{FFFF}])"_s);
    return text.remove(s_controls);
}

QString EscapeOnlineText(QStringView text)
{
    const QString clean = RemoveControls(text.toString());
    QString result;
    result.reserve(clean.size());
    for (const QChar c : clean) {
        if (c == u'"' || c == u'&' || c == u'\'' || c == u'<' || c == u'>')
            result += u"&#0"_s + QString::number(c.unicode()) + u';';
        else
            result += c;
    }
    return result;
}

QString UnescapeOnlineText(QStringView text)
{
    QString result;
    result.reserve(text.size());
    for (;;) {
        const qsizetype begin = text.indexOf(u"&#");
        const qsizetype end = begin < 0 ? -1 : text.indexOf(u';', begin);
        if (end < 0)
            return result.append(text);
        result += text.first(begin);
        const int code = text.sliced(begin + 2, end - begin - 2).toInt();
        if (code == 34 || code == 38 || code == 39 || code == 60 || code == 62) {
            result += QChar(code);
            text = text.sliced(end + 1);
        } else {
            result += text.sliced(begin, 2);
            text = text.sliced(begin + 2);
        }
    }
}

namespace {

constexpr qsizetype s_digits = 14;

// The 31st of a short month is the first day of the next one.
QDateTime ParseTime(QStringView text, const QTimeZone& zone)
{
    if (text.size() < s_digits)
        return {};
    const auto part = [&](qsizetype from, qsizetype count, int least, int most, int otherwise) {
        const int value = text.sliced(from, count).toInt();
        return value < least || value > most ? otherwise : value;
    };
    const QDate firstOfMonth(part(0, 4, 1970, 3000, 2000), part(4, 2, 1, 12, 1), 1);
    return {firstOfMonth.addDays(part(6, 2, 1, 31, 1) - 1),
        QTime(part(8, 2, 0, 23, 0), part(10, 2, 0, 59, 0), part(12, 2, 0, 59, 0)), zone};
}

QString FormatTime(const QDateTime& time)
{
    return time.toString(u"yyyyMMddHHmmss");
}

} // namespace

orv::FileTime ParseOnlineTimeToFileTime(QStringView text)
{
    return orv::ToFileTime(ParseTime(text, QTimeZone::utc()));
}

QString FormatFileTimeAsOnlineTime(orv::FileTime time)
{
    return FormatTime(orv::ToQDateTime(time).toUTC());
}

std::time_t ParseOnlineTimeToTime(QStringView localText)
{
    const QDateTime time = ParseTime(localText, QTimeZone::systemTimeZone());
    return time.isValid() ? time.toSecsSinceEpoch() : 0;
}

QString FormatTimeAsOnlineTime(std::time_t time)
{
    return FormatTime(QDateTime::fromSecsSinceEpoch(time));
}
