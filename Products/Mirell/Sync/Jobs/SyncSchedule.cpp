#include "Products/Mirell/Sync/Jobs/SyncSchedule.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Sync/Engine/SyncJob.h"

#include <QCryptographicHash>
#include <QLocale>
#include <QProcess>
#include <QRegularExpression>

#include <cerrno>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

const QStringList s_weekdays{u"Mon"_s, u"Tue"_s, u"Wed"_s, u"Thu"_s, u"Fri"_s, u"Sat"_s, u"Sun"_s};

// Units have short names of few letters: enough of the job's to be recognised, and a sum that tells all apart.
QString GetUnitName(const QString& name)
{
    constexpr qsizetype mostLetters = 40, sumLetters = 8;
    QString readable = name.left(mostLetters);
    readable.replace(QRegularExpression(u"[^A-Za-z0-9]+"_s), u"_"_s);
    const QByteArray sum = QCryptographicHash::hash(name.toUtf8(), QCryptographicHash::Sha1).toHex().first(sumLetters);
    return u"orv-sync-%1-%2"_s.arg(readable, QString::fromLatin1(sum));
}

QString GetUnitPath(const QString& file)
{
    return orv::PathCombine(orv::GetKnownFolder(orv::KnownFolder::DesktopSettings), u"systemd/user/"_s + file);
}

// A text in a unit: % and $ mean something there, and so do quotes and backslashes.
QByteArray Quoted(const QString& text)
{
    QByteArray quoted = QByteArray::fromStdString(orv::ToFileBytes(text));
    quoted.replace('\\', "\\\\").replace('"', "\\\"").replace('%', "%%").replace('\n', "\\n");
    return '"' + quoted + '"';
}

QByteArray QuotedArgument(const QString& text)
{
    return Quoted(text).replace('$', "$$");
}

// Where this program finds its files: the timer's shell may know other folders.
QByteArray GetEnvironment()
{
    QByteArray lines;
    for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_STATE_HOME", "XDG_CACHE_HOME"})
        if (const QByteArray value = qgetenv(name); !value.isEmpty())
            lines += "Environment=" + Quoted(QLatin1StringView(name) + u'=' + orv::FromFileBytes(value.toStdString()))
                + '\n';
    return lines;
}

orv::Result<> Tell(const QStringList& command)
{
    constexpr int patienceMs = 15'000;
    QProcess systemctl;
    systemctl.start(u"systemctl"_s, QStringList{u"--user"_s} + command);
    if (systemctl.waitForFinished(patienceMs) && systemctl.exitStatus() == QProcess::NormalExit
        && systemctl.exitCode() == 0)
        return {};
    systemctl.kill();
    systemctl.waitForFinished(1000);
    return orv::Failure("systemctl " + command.join(u' ').toStdString() + ": "
        + QString::fromLocal8Bit(systemctl.readAllStandardError()).trimmed().toStdString());
}

orv::Result<> WriteUnits(const QString& name, const QString& unit, const SyncSchedule& schedule)
{
    const QString wants = GetUnitPath(u"timers.target.wants"_s), timer = unit + u".timer"_s;
    if (auto made = orv::CreateFolders(wants); !made)
        return made;
    const QByteArray description = "[Unit]\nDescription=MirellDesk: " + name.toUtf8().replace('%', "%%") + "\n\n";
    const QString program = orv::PathCombine(orv::GetProgramFolder(), u"orv-sync"_s);
    if (auto written = orv::ReplaceFile(GetUnitPath(unit + u".service"_s),
            description + "[Service]\nType=oneshot\nNice=10\n" + GetEnvironment()
                + "ExecStart=" + QuotedArgument(program) + " jfmstp " + QuotedArgument(GetSyncFileName(name)) + '\n');
        !written)
        return written;
    if (auto written = orv::ReplaceFile(GetUnitPath(timer),
            description + "[Timer]\nOnCalendar=" + schedule.ToCalendar().toLatin1()
                + "\nPersistent=true\n\n[Install]\nWantedBy=timers.target\n");
        !written)
        return written;
    const auto linked = orv::CreateLink(GetUnitPath(timer), orv::PathCombine(wants, timer)); // from the next login on
    return !linked && linked.error().code == EEXIST ? orv::Result<>() : linked;
}

} // namespace

QString SyncSchedule::ToText() const
{
    const QString when = orv::FormatDateTime(QDateTime(QDate::currentDate(), time), orv::DateTimePart::Time);
    if (every == Every::Day)
        return Str(271070, "Every day at %1").arg(when);
    if (every == Every::Week)
        return Str(271071, "%1 at %2").arg(QLocale().dayName(day), when);
    return day == LastDay ? Str(271072, "On the last day of the month at %1").arg(when)
                          : Str(271073, "On day %1 of the month at %2").arg(day).arg(when);
}

QString SyncSchedule::ToCalendar() const
{
    const QString clock = time.toString(u"HH:mm:00"_s);
    if (every == Every::Day)
        return u"*-*-* "_s + clock;
    if (every == Every::Week)
        return s_weekdays.value(day - 1) + u" *-*-* "_s + clock;
    return (day == LastDay ? u"*-*~01 "_s : u"*-*-%1 "_s.arg(day, 2, 10, QChar(u'0'))) + clock;
}

std::optional<SyncSchedule> SyncSchedule::FromCalendar(const QString& text)
{
    static const QRegularExpression form(u"^(?:([A-Z][a-z]{2}) )?\\*-\\*(?:-(\\*|\\d\\d)|(~01)) (\\d\\d:\\d\\d):00$"_s);
    const QRegularExpressionMatch match = form.match(text.trimmed());
    SyncSchedule schedule{.time = QTime::fromString(match.captured(4), u"HH:mm"_s)};
    if (!schedule.time.isValid())
        return {};
    if (match.hasCaptured(1)) {
        schedule.every = Every::Week;
        schedule.day = int(s_weekdays.indexOf(match.captured(1))) + 1;
    } else if (match.captured(2) != u"*") {
        schedule.every = Every::Month;
        schedule.day = match.hasCaptured(3) ? LastDay : match.captured(2).toInt();
    }
    return schedule;
}

std::optional<SyncSchedule> GetSyncSchedule(const QString& name)
{
    constexpr qint64 largest = 64 << 10;
    const auto unit = orv::ReadWholeFile(GetUnitPath(GetUnitName(name) + u".timer"_s), largest);
    if (!unit)
        return {};
    static const QRegularExpression line(u"^OnCalendar=(.*)$"_s, QRegularExpression::MultilineOption);
    return SyncSchedule::FromCalendar(line.match(QString::fromUtf8(*unit)).captured(1));
}

orv::Result<> SetSyncSchedule(const QString& name, const SyncSchedule& schedule)
{
    const QString unit = GetUnitName(name);
    const auto before = GetSyncSchedule(name);
    auto done = WriteUnits(name, unit, schedule);
    if (done)
        done = Tell({u"daemon-reload"_s});
    if (done)
        done = Tell({u"restart"_s, unit + u".timer"_s});
    if (done)
        return {};
    qWarning("%s", done.error().message.c_str());
    if (before)
        static_cast<void>(WriteUnits(name, unit, *before));
    else
        static_cast<void>(RemoveSyncSchedule(name));
    return done;
}

orv::Result<> RemoveSyncSchedule(const QString& name)
{
    const QString unit = GetUnitName(name), timer = unit + u".timer"_s;
    if (!orv::FileExists(GetUnitPath(timer)) && !orv::FileExists(GetUnitPath(unit + u".service"_s)))
        return {};
    const auto stopped = Tell({u"stop"_s, timer});
    for (const QString& file : {u"timers.target.wants/"_s + timer, timer, unit + u".service"_s})
        if (const auto deleted = orv::DeleteFile(GetUnitPath(file)); !deleted && deleted.error().code != ENOENT)
            return deleted;
    static_cast<void>(Tell({u"daemon-reload"_s}));
    if (!stopped) // nothing starts it from the next login on, and now its job has no file
        qWarning("%s", stopped.error().message.c_str());
    return {};
}
