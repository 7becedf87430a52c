#include "Products/Mirell/Sync/Engine/SyncJob.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Sync/Engine/CSettingsBlock.h"

#include <cerrno>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

// Where the fields lie in the block.
constexpr int SourceAt = 4, DestinationAt = 524, LogAt = 1044, SwitchesAt = 1564, VolumeAt = 1580, TextSize = 520;

// A number that nobody knows must not replace anything.
SyncConflict ToConflict(int number)
{
    return number == int(SyncConflict::Skip) || number == int(SyncConflict::Replace) ? SyncConflict(number)
                                                                                     : SyncConflict::Ask;
}

// ---- Files of "key=value" lines. Names of folders may hold line breaks.

using Values = std::vector<std::pair<QByteArray, QString>>;

QByteArray ToLines(const QByteArray& section, const Values& values)
{
    QByteArray lines = '[' + section + "]\n";
    for (const auto& [key, value] : values)
        lines += key + '=' + value.toUtf8().replace('%', "%25").replace('\n', "%0A").replace('\r', "%0D") + '\n';
    return lines;
}

orv::Result<QHash<QByteArray, QString>> ReadLines(const QString& path)
{
    constexpr qint64 largest = 64 << 10;
    const auto contents = orv::ReadWholeFile(path, largest);
    if (!contents)
        return tl::unexpected(contents.error());
    QHash<QByteArray, QString> values;
    for (const QByteArray& line : contents->split('\n'))
        if (const qsizetype mark = line.indexOf('='); mark > 0)
            values.insert(line.first(mark), QString::fromUtf8(QByteArray::fromPercentEncoding(line.mid(mark + 1))));
    return values;
}

QString GetOutcomePath(const QString& name)
{
    return orv::PathCombine(GetSyncFolder(), u"Last runs/"_s + GetSyncFileName(name));
}

} // namespace

QByteArray SyncJobSettings::ToBlock() const
{
    CSettingsBlock block(BlockSize);
    block.PutNumber(0, uint32_t(conflict));
    block.PutText(SourceAt, TextSize, source);
    block.PutText(DestinationAt, TextSize, destination);
    block.PutText(LogAt, TextSize, logFile);
    int at = SwitchesAt;
    for (const bool isOn : {stopsOnErrors, replacesOlder, writesLog, tellsResult}) {
        block.PutNumber(at, isOn);
        at += 4;
    }
    block.PutNumber(VolumeAt, destinationVolume);
    return block.GetBytes();
}

std::optional<SyncJobSettings> SyncJobSettings::FromBlock(const QByteArray& bytes)
{
    if (bytes.size() != BlockSize)
        return {};
    const CSettingsBlock block(bytes);
    const auto isOn = [&](int number) { return block.GetNumber(SwitchesAt + 4 * number) != 0; };
    return SyncJobSettings{.conflict = ToConflict(int32_t(block.GetNumber(0))),
        .source = block.GetText(SourceAt, TextSize),
        .destination = block.GetText(DestinationAt, TextSize),
        .logFile = block.GetText(LogAt, TextSize),
        .stopsOnErrors = isOn(0),
        .replacesOlder = isOn(1),
        .writesLog = isOn(2),
        .tellsResult = isOn(3),
        .destinationVolume = block.GetNumber(VolumeAt)};
}

QString SyncJobSettings::FindFault() const
{
    for (const QString& folder : {source, destination}) {
        if (folder.size() > MostLetters)
            return Str(271001, "The path “%1” is too long for a synchronisation. Choose a folder nearer to the top.")
                .arg(orv::ToDisplayName(folder));
        if (!folder.startsWith(u'/'))
            return Str(271002, "“%1” is no whole path. Choose the folder with “Browse…”.")
                .arg(orv::ToDisplayName(folder));
    }
    if (!orv::IsFolder(source))
        return Str(271003, "The folder “%1” isn't there. Is its disk connected?").arg(orv::ToDisplayName(source));
    if (orv::FileExists(destination) && !orv::IsFolder(destination))
        return Str(271004, "“%1” is a file. Choose a folder.").arg(orv::ToDisplayName(destination));
    const QString from = orv::WithoutLinks(source), to = orv::WithoutLinks(destination);
    if (orv::IsBelowFolder(to, from) || orv::IsBelowFolder(from, to) || orv::IsSameFile(from, to))
        return Str(271005, "One of the two folders lies in the other. Choose a destination elsewhere.");
    return {};
}

uint32_t GetVolumeSignature(const QString& path)
{
    const auto volume = path.isEmpty() ? std::nullopt : orv::FindVolume(path);
    return !volume || volume->type == orv::VolumeType::Remote ? 0 : ToVolumeSignature(volume->discId);
}

uint32_t ToVolumeSignature(const QString& discId)
{
    bool isSerial = false; // of a card or stick: the same that other systems show
    if (const uint32_t serial = discId.toUInt(&isSerial, 16); isSerial)
        return serial;
    uint32_t sum = 2166136261;
    for (const char letter : discId.toUtf8())
        sum = (sum ^ uint8_t(letter)) * 16777619;
    return std::max(sum, 1U); // 0 is the network
}

QString CleanSyncName(const QString& name)
{
    constexpr qsizetype mostBytes = 80;
    QString clean;
    for (const char32_t letter : name.toUcs4())
        if (QChar::isPrint(letter) && !(letter < 128 && u"\"/:*?<>|\\"_s.contains(QChar(char16_t(letter)))))
            clean += QString::fromUcs4(&letter, 1);
    while (clean.toUtf8().size() > mostBytes)
        clean.chop(clean.back().isLowSurrogate() ? 2 : 1);
    return clean;
}

QString GetSyncFolder()
{
    return orv::LocalDataPath(u"Orv Systems/Sync"_s);
}

QString GetSyncFileName(const QString& name)
{
    return name + u".ini"_s;
}

bool HasSyncFile(const QString& name)
{
    const QString wanted = GetSyncFileName(name);
    for (orv::CFolderReader folder(GetSyncFolder()); folder.Next();)
        if (folder.Name().compare(wanted, Qt::CaseInsensitive) == 0)
            return true;
    return false;
}

orv::Result<> WriteSyncFile(const QString& name, const SyncJobSettings& settings)
{
    if (name.isEmpty() || name != CleanSyncName(name))
        return orv::Failure("no name for a file", EINVAL);
    if (auto made = orv::CreateFolders(GetSyncFolder()); !made)
        return made;
    const auto yes = [](bool isOn) { return isOn ? u"1"_s : u"0"_s; };
    return orv::ReplaceFile(orv::PathCombine(GetSyncFolder(), GetSyncFileName(name)),
        ToLines("Settings",
            {{"ConflictResult", QString::number(int(settings.conflict))}, {"srcpath", settings.source},
                {"dstpath", settings.destination}, {"LogFilePath", settings.logFile},
                {"StopOnErrors", yes(settings.stopsOnErrors)}, {"AutoReplaceOldFiles", yes(settings.replacesOlder)},
                {"LogFileDetails", yes(settings.writesLog)}, {"ShowCompletionDiag", yes(settings.tellsResult)},
                {"DestDriveSignature", QString::number(int32_t(settings.destinationVolume))}, {"syncname", name}}));
}

orv::Result<SyncJobSettings> ReadSyncFile(const QString& fileName, QString* name)
{
    if (fileName != orv::GetFileNamePart(fileName) || !orv::PathHasExtension(fileName, u"ini"_s))
        return orv::Failure("no name of a job", EINVAL);
    const auto values = ReadLines(orv::PathCombine(GetSyncFolder(), fileName));
    if (!values)
        return tl::unexpected(values.error());
    const auto isOn = [&](const char* key) { return values->value(key).toInt() != 0; };
    SyncJobSettings settings;
    settings.conflict = ToConflict(values->value("ConflictResult").toInt());
    settings.source = values->value("srcpath");
    settings.destination = values->value("dstpath");
    settings.logFile = values->value("LogFilePath");
    settings.stopsOnErrors = isOn("StopOnErrors");
    settings.replacesOlder = isOn("AutoReplaceOldFiles");
    settings.writesLog = isOn("LogFileDetails");
    settings.tellsResult = isOn("ShowCompletionDiag");
    settings.destinationVolume = uint32_t(values->value("DestDriveSignature").toInt());
    if (name)
        *name = values->value("syncname");
    return settings;
}

orv::Result<> DeleteSyncFile(const QString& name)
{
    static_cast<void>(orv::DeleteFile(GetOutcomePath(name)));
    auto deleted = orv::DeleteFile(orv::PathCombine(GetSyncFolder(), GetSyncFileName(name)));
    return !deleted && deleted.error().code == ENOENT ? orv::Result<>() : deleted;
}

void KeepSyncOutcome(const QString& name, const SyncOutcome& outcome)
{
    const QString path = GetOutcomePath(name);
    auto kept = orv::CreateFolders(orv::GetParentPath(path));
    if (kept)
        kept = orv::ReplaceFile(path,
            ToLines("Last run",
                {{"Ended", outcome.ended.toString(Qt::ISODate)}, {"Copied", QString::number(outcome.copied)},
                    {"Left", QString::number(outcome.left)}, {"Failed", QString::number(outcome.failed)},
                    {"Failure", outcome.failure}}));
    if (!kept)
        qWarning("the end of the run isn't kept: %s", kept.error().message.c_str());
}

std::optional<SyncOutcome> GetSyncOutcome(const QString& name)
{
    const auto values = ReadLines(GetOutcomePath(name));
    if (!values)
        return {};
    return SyncOutcome{QDateTime::fromString(values->value("Ended"), Qt::ISODate), values->value("Copied").toInt(),
        values->value("Left").toInt(), values->value("Failed").toInt(), values->value("Failure")};
}
