#include "Products/Mirell/Backup/Engine/BackupSet.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"

#include <QRegularExpression>
#include <QtEndian>

#include <algorithm>
#include <cstring>
#include <functional>

using namespace Qt::StringLiterals;

namespace {

constexpr int MostOfOneDay = 10'000;

// Earlier programs know only the local time.
FileTime ToLocal(FileTime time)
{
    const QDateTime utc = orv::ToQDateTime(time);
    return static_cast<FileTime>(
        static_cast<int64_t>(time) + (utc.isValid() ? int64_t{utc.offsetFromUtc()} * 10'000'000 : 0));
}

FileTime FromLocal(FileTime local)
{
    QDateTime time = orv::ToQDateTime(local).toUTC();
    time.setTimeSpec(Qt::LocalTime); // the same date and time, as a local one
    return orv::ToFileTime(time);
}

struct Line {
    const char* key;
    std::function<QString(const CBackupInfo&)> write;
    std::function<void(CBackupInfo&, const QString&)> read;
};

template<auto Member>
Line Text(const char* key)
{
    return {key, [](const CBackupInfo& info) { return info.*Member; },
        [](CBackupInfo& info, const QString& value) { info.*Member = value; }};
}

template<auto Member>
Line Path(const char* key)
{
    return {key, [](const CBackupInfo& info) { return orv::ToStoredPath(info.*Member); },
        [](CBackupInfo& info, const QString& value) { info.*Member = orv::FromStoredPath(value); }};
}

template<auto Member>
Line Number(const char* key)
{
    using Type = std::remove_reference_t<decltype(std::declval<CBackupInfo>().*Member)>;
    return {key, [](const CBackupInfo& info) { return QString::number(info.*Member); },
        [](CBackupInfo& info, const QString& value) { info.*Member = static_cast<Type>(value.toLongLong()); }};
}

template<auto Member>
Line Flag(const char* key)
{
    return {key, [](const CBackupInfo& info) { return info.*Member ? u"TRUE"_s : u"FALSE"_s; },
        [](CBackupInfo& info, const QString& value) { info.*Member = value == u"TRUE"; }};
}

// In this order; a line that comes later overrules an earlier one, so the exact date follows the local one.
const std::vector<Line>& GetLines()
{
    using Info = CBackupInfo;
    static const std::vector<Line> s_lines{Text<&Info::name>("Name"),
        {"Date", [](const Info& info) { return QString::number(static_cast<qint64>(ToLocal(info.date))); },
            [](Info& info, const QString& value) { info.date = FromLocal(static_cast<FileTime>(value.toLongLong())); }},
        {"DateUTC", [](const Info& info) { return QString::number(static_cast<qint64>(info.date)); },
            [](Info& info, const QString& value) { info.date = static_cast<FileTime>(value.toLongLong()); }},
        Number<&Info::rootID>("RootID"), Number<&Info::unitID>("UnitID"), Number<&Info::spanID>("SpanID"),
        Number<&Info::rootFolderID>("RootFolderID"), Number<&Info::rootFlags>("RootFlags"),
        Path<&Info::rootFolderPath>("RootFolder"), Path<&Info::backupPath>("BackupPath"),
        Flag<&Info::isDefault>("Default"), Number<&Info::serialNumber>("SerialNumber"),
        Path<&Info::desktopPath>("Desktop"), Path<&Info::documentsPath>("My Documents"),
        Path<&Info::picturesPath>("My Pictures"), Path<&Info::videoPath>("My Video"),
        Path<&Info::musicPath>("My Music"), Path<&Info::homePath>("Home"), Text<&Info::label>("Label"),
        Number<&Info::updateNumber>("Update No"), Flag<&Info::isMaster>("Master")};
    return s_lines;
}

} // namespace

// --- Names

QString BackupSet::MakeUnitPath(const QString& baseFolder)
{
    const QString path = orv::PathCombine(baseFolder, u"MirellBK_"_s + QDate::currentDate().toString(Qt::ISODate));
    for (int number = 0; number <= MostOfOneDay; ++number)
        if (const QString unit = number == 0 ? path : path + u"(%1)"_s.arg(number); !orv::FileExists(unit))
            return unit;
    return {};
}

bool BackupSet::IsInUnit(const QString& path)
{
    static const QRegularExpression s_unit(uR"(/MirellBK_\d{4}-\d\d-\d\d(\(\d+\))?/)"_s);
    return s_unit.match(path).hasMatch();
}

// --- Descriptor

QByteArray BackupSet::ToDescriptor(const CBackupInfo& info)
{
    QString text;
    for (const Line& line : GetLines())
        text += QLatin1String(line.key) + u"::"_s + line.write(info).remove(u'\n') + u'\n';
    text += QChar(0);
    QByteArray bytes(text.size() * 2, Qt::Uninitialized);
    qToLittleEndian<char16_t>(text.utf16(), text.size(), bytes.data());
    return bytes;
}

orv::Result<CBackupInfo> BackupSet::ParseDescriptor(const QByteArray& bytes)
{
    QString text(bytes.size() / 2, Qt::Uninitialized);
    qFromLittleEndian<char16_t>(bytes.constData(), text.size(), text.data());
    const QStringList lines = text.left(text.indexOf(QChar(0))).split(u'\n', Qt::SkipEmptyParts);
    CBackupInfo info;
    for (const QString& line : lines) {
        const qsizetype end = line.indexOf(u"::");
        if (end < 0)
            return orv::Failure("a line of the backup's description has no value", EBADMSG);
        for (const Line& known : GetLines())
            if (line.left(end) == QLatin1String(known.key))
                known.read(info, line.mid(end + 2));
    }
    if (lines.isEmpty())
        return orv::Failure("the backup's description is empty", EBADMSG);
    return info;
}

orv::Result<CBackupInfo> BackupSet::ReadUnit(const QString& unitPath)
{
    if (orv::StaysSilent(orv::GetParentPath(unitPath)))
        return orv::Failure("the disk of the backup doesn't answer", ETIMEDOUT);
    const auto bytes = orv::ReadWholeFile(orv::PathCombine(unitPath, Descriptor), 1 << 20);
    if (!bytes)
        return tl::unexpected(bytes.error());
    orv::Result<CBackupInfo> info = ParseDescriptor(*bytes);
    if (info)
        info->backupPath = unitPath;
    return info;
}

bool BackupSet::IsSameUnit(const CBackupInfo& one, const CBackupInfo& other)
{
    return one.unitID == other.unitID && one.rootID == other.rootID && SameTimeInMilliseconds(one.date, other.date);
}

// --- Places

BackupSet::UserFolders BackupSet::UserFolders::Present()
{
    using orv::KnownFolder;
    const auto locate = [](KnownFolder folder) { // many people's Pictures are a link to a larger disk
        const QString path = orv::SetTrailingSlash(orv::GetKnownFolder(folder), orv::Slash::Remove);
        return orv::StaysSilent(path) ? QString() : orv::GetRealPath(path).value_or(path); // as the catalog has it
    };
    const QString home = locate(KnownFolder::Home);
    const auto find = [&](KnownFolder folder) {
        const QString path = locate(folder);
        return path == home || path == u"/" ? QString() : path;
    };
    return {find(KnownFolder::Pictures), find(KnownFolder::Videos), find(KnownFolder::Music),
        find(KnownFolder::Documents), find(KnownFolder::Desktop), home};
}

BackupSet::UserFolders BackupSet::UserFolders::Of(const CBackupInfo& info)
{
    return {info.picturesPath, info.videoPath, info.musicPath, info.documentsPath, info.desktopPath, info.homePath};
}

void BackupSet::UserFolders::StoreIn(CBackupInfo& info) const
{
    info.picturesPath = pictures;
    info.videoPath = videos;
    info.musicPath = music;
    info.documentsPath = documents;
    info.desktopPath = desktop;
    info.homePath = home;
}

QString BackupSet::GetPlaceInUnit(const QString& path, const QString& rootFolder, const UserFolders& folders)
{
    const QStringList tops = rootFolder.isEmpty() || rootFolder == u"/"
        ? QStringList{folders.pictures, folders.videos, folders.music, folders.documents, folders.desktop}
        : QStringList{rootFolder};
    for (const QString& top : tops)
        if (!top.isEmpty() && orv::IsBelowFolder(path, top))
            return path.mid(orv::SetTrailingSlash(orv::GetParentPath(top), orv::Slash::Add).size());
    return path.mid(1);
}

// --- Lists

void BackupSet::GroupBackupList(std::vector<CBackupInfo>& backups)
{
    std::ranges::sort(
        backups, {}, [](const CBackupInfo& info) { return std::tuple(info.rootID, info.name, info.unitID); });
    for (size_t i = 0; i < backups.size(); ++i) {
        const bool isFirst
            = i == 0 || backups[i - 1].rootID != backups[i].rootID || backups[i - 1].name != backups[i].name;
        backups[i].updateNumber = isFirst ? 1 : backups[i - 1].updateNumber + 1;
        backups[i].chainStart = isFirst ? backups[i].date : backups[i - 1].chainStart;
    }
}

QString BackupSet::FormatBackupDate(const CBackupInfo& info)
{
    return orv::FormatDateTime(orv::ToQDateTime(info.date));
}

QString BackupSet::DescribeFailure(const QString& path, const orv::Error& error)
{
    const QString reason
        = error.code > 0 ? QString::fromLocal8Bit(std::strerror(error.code)) : QString::fromStdString(error.message);
    return orv::ToDisplayName(path) + u": "_s + reason;
}
