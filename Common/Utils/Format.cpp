#include "Common/Utils/Format.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QLocale>
#include <QMimeData>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

const QString& DateTimeFormat() // of our own fields on the clipboard
{
    static const QString format = u"application/x-mirell-datetime"_s;
    return format;
}

} // namespace

QString FormatNumberForLocale(int64_t number)
{
    return QLocale().toString(static_cast<qlonglong>(number));
}

QString FormatByteSize(uint64_t bytes)
{
    if (bytes < 1000)
        return QString::number(bytes) + u' ' + Str(3009, "B");

    // A unit ends where its number would reach four digits.
    struct {
        uint64_t below;
        double divisor;
        int unit;
    } const steps[] = {{1'024'000, 1024., TextId(3010, "KB")}, {1'048'576'000, 1024. * 1024, TextId(3011, "MB")},
        {UINT64_MAX, 1024. * 1024 * 1024, TextId(3012, "GB")}};
    const auto* step
        = std::find_if(std::begin(steps), std::end(steps) - 1, [&](const auto& one) { return bytes < one.below; });
    QLocale locale;
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    return locale.toString(static_cast<double>(bytes) / step->divisor, 'f', 1) + u' ' + Str(step->unit);
}

QString GetDateTimePattern(DateTimePart part)
{
    const QLocale locale;
    QStringList patterns;
    if (part != DateTimePart::Time) // photographs are of three centuries
        patterns.append(
            locale.dateFormat(QLocale::ShortFormat).replace(u"yyyy"_s, u"yy"_s).replace(u"yy"_s, u"yyyy"_s));
    if (part != DateTimePart::Date)
        patterns.append(locale.timeFormat(QLocale::ShortFormat));
    return patterns.join(u' ');
}

QString FormatDateTime(const QDateTime& time, DateTimePart part)
{
    return QLocale().toString(time, GetDateTimePattern(part));
}

QString FormatExifDateTime(const QDateTime& time)
{
    return time.toString(u"yyyy:MM:dd HH:mm:ss"_s);
}

double ParseLocaleFloat(const QString& text)
{
    bool isNumber = false;
    const double number = QLocale().toDouble(text.trimmed(), &isNumber);
    return isNumber ? number : text.trimmed().toDouble();
}

bool CopyTextToClipboard(const QString& text)
{
    if (text.isNull() || !qGuiApp)
        return false;
    QGuiApplication::clipboard()->setText(text);
    return true;
}

bool CopyDateTimeToClipboard(const QDateTime& time)
{
    if (!qGuiApp || !time.isValid() || time.date().year() < 1701 || time.date().year() > 2399)
        return false;
    auto data = std::make_unique<QMimeData>();
    data->setText(FormatDateTime(time));
    data->setData(DateTimeFormat(), time.toString(Qt::ISODateWithMs).toLatin1());
    QGuiApplication::clipboard()->setMimeData(data.release());
    return true;
}

QDateTime DateTimeFromClipboard()
{
    const QMimeData* data = qGuiApp ? QGuiApplication::clipboard()->mimeData() : nullptr;
    if (!data)
        return {};
    if (data->hasFormat(DateTimeFormat()))
        return QDateTime::fromString(QString::fromLatin1(data->data(DateTimeFormat())), Qt::ISODateWithMs);
    const QString text = data->text().trimmed();
    const QLocale locale;
    for (const DateTimePart part : {DateTimePart::Both, DateTimePart::Date})
        if (const QDateTime time = locale.toDateTime(text, GetDateTimePattern(part)); time.isValid())
            return time;
    for (const QString& pattern : {u"yyyy:MM:dd HH:mm:ss"_s, u"yyyy-MM-dd HH:mm:ss"_s, u"yyyy-MM-dd HH:mm"_s})
        if (const QDateTime time = QDateTime::fromString(text, pattern); time.isValid())
            return time;
    return QDateTime::fromString(text, Qt::ISODate);
}

} // namespace orv
