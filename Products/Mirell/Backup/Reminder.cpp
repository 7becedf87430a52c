#include "Products/Mirell/Backup/Reminder.h"

#include "Common/Settings/CGlobalOptions.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QtEndian>

#include <array>

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_last = "ORVDBWizLastBackup"_L1;

struct Interval {
    int days, months; // one of them
    int name;
};
const std::array s_intervals{Interval{7, 0, orv::TextId(6245, "week")}, Interval{14, 0, orv::TextId(6247, "two weeks")},
    Interval{0, 1, orv::TextId(6249, "month")}, Interval{0, 2, orv::TextId(6251, "two months")},
    Interval{0, 3, orv::TextId(6252, "three months")}, Interval{0, 6, orv::TextId(6254, "six months")},
    Interval{365, 0, orv::TextId(6256, "year")}};

orv::RegKey Settings()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

// Eight numbers of 16 bits: year, month, day of the week, day, hour, minute, second, millisecond.
using SystemTime = std::array<uint16_t, 8>;

QDateTime ReadTime(const QByteArray& bytes)
{
    SystemTime time{};
    if (bytes.size() != sizeof time)
        return {};
    qFromLittleEndian<uint16_t>(bytes.constData(), time.size(), time.data());
    return {QDate(time[0], time[1], time[3]), QTime(time[4], time[5], time[6], time[7]), Qt::UTC};
}

} // namespace

void RestartReminder()
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    const auto number = [](int value) { return qToLittleEndian(static_cast<uint16_t>(value)); };
    const SystemTime time{number(now.date().year()), number(now.date().month()), number(now.date().dayOfWeek() % 7),
        number(now.date().day()), number(now.time().hour()), number(now.time().minute()), number(now.time().second()),
        number(now.time().msec())};
    Settings().SetBinary(s_last, QByteArrayView(reinterpret_cast<const char*>(time.data()), sizeof time));
}

bool IsBackupDue(int interval)
{
    const QDateTime last = ReadTime(Settings().QueryValue(s_last).value_or(QByteArray()));
    if (!last.isValid()) {
        RestartReminder();
        return false;
    }
    return IsBackupDueAfter(interval, last, QDateTime::currentDateTimeUtc());
}

bool IsBackupDueAfter(int interval, const QDateTime& last, const QDateTime& now)
{
    if (interval < 0 || interval >= static_cast<int>(s_intervals.size()) || last >= now)
        return false;
    const Interval& chosen = s_intervals[static_cast<size_t>(interval)];
    return now.addMonths(-chosen.months).addDays(-chosen.days) >= last;
}

QString GetIntervalName(int interval)
{
    return interval >= 0 && interval < static_cast<int>(s_intervals.size())
        ? orv::Str(s_intervals[static_cast<size_t>(interval)].name)
        : QString();
}
