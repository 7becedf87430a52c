#include "Products/Mirell/SearchRules/CStoredBytes.h"

#include "Common/Utils/QtValues.h"

CStoredBytes::CStoredBytes(QByteArray* target)
    : QDataStream(target, QIODevice::WriteOnly)
{
    setByteOrder(LittleEndian);
}

CStoredBytes::CStoredBytes(const QByteArray& source)
    : QDataStream(source)
{
    setByteOrder(LittleEndian);
}

void CStoredBytes::WriteDate(orv::FileTime time)
{
    const QDateTime stored = orv::ToQDateTime(time).toUTC();
    const QDate date = stored.date();
    const QTime clock = stored.time();
    for (const int part : {date.year(), date.month(), date.dayOfWeek() % 7, date.day(), clock.hour(), clock.minute(),
             clock.second(), clock.msec()})
        *this << static_cast<uint16_t>(time == orv::FileTime::None ? 0 : part);
}

orv::FileTime CStoredBytes::ReadDate()
{
    uint16_t year = 0, month = 0, weekday = 0, day = 0, hour = 0, minute = 0, second = 0, millisecond = 0;
    *this >> year >> month >> weekday >> day >> hour >> minute >> second >> millisecond;
    return orv::ToFileTime({QDate(year, month, day), QTime(hour, minute, second, millisecond), Qt::UTC});
}
