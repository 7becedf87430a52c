#include "Common/Messaging/IndexerMessages.h"

#include "Common/Utils/QtValues.h"

#include <QtEndian>

#include <array>

namespace orv {

namespace {

constexpr qsizetype s_timeSize = 16;
constexpr qsizetype s_folderTail = 56; // numbers, times and 16 bytes that nobody uses
constexpr qsizetype s_checkSize = 40;

QByteArray ToBytes(int32_t number)
{
    QByteArray bytes(sizeof number, Qt::Uninitialized);
    qToLittleEndian(number, bytes.data());
    return bytes;
}

} // namespace

FileTime GetTimeNow()
{
    return ToFileTime(QDateTime::currentDateTimeUtc());
}

QByteArray ToTimeFields(FileTime time)
{
    QByteArray bytes(s_timeSize, '\0');
    const QDateTime when = ToQDateTime(time).toUTC();
    if (!when.isValid())
        return bytes;
    const QDate day = when.date();
    const QTime clock = when.time();
    const std::array<int, 8> fields{day.year(), day.month(), day.dayOfWeek() % 7, day.day(), clock.hour(),
        clock.minute(), clock.second(), clock.msec()};
    for (size_t i = 0; i < fields.size(); ++i)
        qToLittleEndian(static_cast<uint16_t>(fields[i]), bytes.data() + 2 * i);
    return bytes;
}

FileTime FromTimeFields(QByteArrayView fields)
{
    if (fields.size() != s_timeSize)
        return FileTime::None;
    const auto field = [&](int i) { return qFromLittleEndian<uint16_t>(fields.data() + qsizetype{2} * i); };
    return ToFileTime(
        QDateTime(QDate(field(0), field(1), field(3)), QTime(field(4), field(5), field(6), field(7)), Qt::UTC));
}

QByteArray FolderScanRecord::Serialize() const
{
    const QString text = folder + QChar(u'\0');
    QByteArray path(text.size() * 2, Qt::Uninitialized);
    qToLittleEndian<char16_t>(text.utf16(), text.size(), path.data());
    return path + ToBytes(filesDone) + ToBytes(filesFailed) + ToTimeFields(changed) + ToTimeFields(scanned)
        + QByteArray(s_timeSize, '\0');
}

std::optional<FolderScanRecord> FolderScanRecord::Parse(const QByteArray& bytes)
{
    const qsizetype pathSize = bytes.size() - s_folderTail;
    if (pathSize < 2 || pathSize % 2 != 0)
        return {};
    QString text(pathSize / 2, Qt::Uninitialized);
    qFromLittleEndian<char16_t>(bytes.constData(), text.size(), text.data());
    if (!text.endsWith(QChar(u'\0')))
        return {};
    text.chop(1);
    const char* const tail = bytes.constData() + pathSize;
    return FolderScanRecord{text, qFromLittleEndian<int32_t>(tail), qFromLittleEndian<int32_t>(tail + 4),
        FromTimeFields({tail + 8, s_timeSize}), FromTimeFields({tail + 8 + s_timeSize, s_timeSize})};
}

QByteArray CatalogCheckState::Serialize() const
{
    return ToTimeFields(started) + ToTimeFields(completed) + ToBytes(orphans) + ToBytes(others);
}

std::optional<CatalogCheckState> CatalogCheckState::Parse(const QByteArray& bytes)
{
    if (bytes.size() != s_checkSize)
        return {};
    const char* const data = bytes.constData();
    return CatalogCheckState{FromTimeFields({data, s_timeSize}), FromTimeFields({data + s_timeSize, s_timeSize}),
        qFromLittleEndian<int32_t>(data + 2 * s_timeSize), qFromLittleEndian<int32_t>(data + 2 * s_timeSize + 4)};
}

} // namespace orv
