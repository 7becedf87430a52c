#include "Products/Mirell/FileOperations/Unfinished/CBatchJournal.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"

#include <QJsonDocument>
#include <QUuid>

using namespace Qt::StringLiterals;

// Another stick may have the place of the one that was taken away.
static QString DescribeDrive(const orv::Volume& volume)
{
    return volume.mountPoint + u'\n' + volume.discId;
}

constexpr char BeforeLine = '\x1e'; // no JSON text has it

// Without a catalog, the program's own folder has to do.
static QString GetOwnFolder()
{
    return orv::LocalDataPath(u"Orv Systems"_s);
}

CBatchJournal::CBatchJournal(CDataManager& dataManager, QString name)
    : m_dataManager(dataManager)
    , m_folder(dataManager.GetDatabase() ? dataManager.GetCatalogPath() : GetOwnFolder())
    , m_name(std::move(name))
{
}

QStringList CBatchJournal::FindAll() const
{
    QStringList found;
    for (const QString& place : QSet{m_folder, GetOwnFolder()}) { // there may be a catalog again
        orv::CFolderReader folder(place);
        while (folder.Next())
            if (const QString name = folder.Name(); name.startsWith(m_name) && name.endsWith(u".json"))
                found << orv::PathCombine(place, name);
    }
    return found;
}

void CBatchJournal::Begin(const QSet<QString>& folders)
{
    m_path = orv::PathCombine(m_folder, m_name + u".json"_s);
    for (int number = 2; orv::FileExists(m_path); ++number)
        m_path = orv::PathCombine(m_folder, m_name + u" %1.json"_s.arg(number));
    m_drives.clear();
    for (const QString& folder : folders)
        if (const auto volume = orv::FindVolume(folder))
            m_drives << DescribeDrive(*volume);
    m_drives.removeDuplicates();
}

orv::Result<> CBatchJournal::Write(QJsonObject content) const
{
    content[u"drives"] = QJsonArray::fromStringList(m_drives);
    if (auto made = orv::CreateFolders(m_folder); !made)
        return made;
    return orv::ReplaceFile(m_path, QJsonDocument(content).toJson(QJsonDocument::Compact));
}

void CBatchJournal::Add(const QJsonArray& line) const
{
    if (const auto file = orv::OpenFile(m_path, QIODevice::ReadWrite | QIODevice::ExistingOnly | QIODevice::Append))
        (*file)->write(QJsonDocument(line).toJson(QJsonDocument::Compact).prepend(BeforeLine));
}

QString CBatchJournal::GetThisProgram()
{
    static const QString s_id = QUuid::createUuid().toString();
    return s_id;
}

std::optional<QJsonObject> CBatchJournal::Open(const QString& path)
{
    const auto bytes = orv::ReadWholeFile(path);
    if (!bytes)
        return {};
    m_path = path;
    m_drives.clear();
    const QList<QByteArray> lines = bytes->split(BeforeLine);
    QJsonObject content = QJsonDocument::fromJson(lines.front()).object();
    if (content[u"program"].toString() == GetThisProgram()) // a drive that arrives amid a run has us look, too
        return {};
    QJsonArray added = content[u"added"].toArray();
    for (const QByteArray& line : lines.sliced(1))
        added << QJsonDocument::fromJson(line).array();
    if (!added.isEmpty())
        content[u"added"] = added;
    for (const QJsonValue drive : content[u"drives"].toArray()) {
        m_drives << drive.toString();
        const auto volume = orv::FindVolume(m_drives.back().section(u'\n', 0, 0));
        if (!volume || DescribeDrive(*volume) != m_drives.back())
            return {};
    }
    return content;
}

std::optional<QStringList> CBatchJournal::ResumeAll(const Resume& resume)
{
    constexpr int MostAttempts = 3;
    std::optional<QStringList> leftOut;
    for (const QString& path : FindAll())
        if (auto content = Open(path)) {
            if (content->isEmpty()) { // damaged: nobody knows what it was
                End();
                continue;
            }
            const int attempts = (*content)[u"attempts"].toInt();
            const auto note = [&](int count) {
                if (const auto now = Open(path)) // with the lines that were added since
                    content = now;
                content->insert(u"attempts"_s, count);
                return Write(*content).has_value();
            };
            if (!note(attempts + 1)) // unless it ends in order
                continue;            // on a read-only disk it couldn't end, and each start would tell of it
            if (!leftOut)
                leftOut.emplace();
            if (!resume(*content, attempts >= MostAttempts, *leftOut)) {
                note(attempts);
                return {};
            }
            End();
        }
    return leftOut;
}

bool CBatchJournal::ForEachFile(const QJsonObject& content, const std::function<bool()>& isCancelled,
    QStringList& leftOut, const ResumeFile& resume) const
{
    for (const QJsonValue each : content[u"files"].toArray()) {
        if (isCancelled())
            return false;
        const DirEntryRefCountPtr file = m_dataManager.GetEntryForPath(each[0].toString());
        if (!file || !file->Exists(true) || !resume(file, each.toArray()))
            leftOut << each[0].toString();
    }
    return !isCancelled(); // the last one may not have got what it should
}

void CBatchJournal::End() const
{
    if (IsThere() && !orv::DeleteFile(m_path))
        qWarning("the journal of a finished run can't be deleted");
}

bool CBatchJournal::IsThere() const
{
    return orv::FileExists(m_path);
}

QJsonArray CBatchJournal::Describe(const orv::FileInfo& file, bool keepsTime)
{
    const qint64 birth = file.created == orv::FileTime::None ? qint64(file.inode) : qint64(file.created);
    return {qint64(file.size), qint64(file.modified), keepsTime ? birth : 0};
}

bool CBatchJournal::IsUntouched(const QString& path, const QJsonArray& before)
{
    const auto file = orv::GetFileInfo(path);
    return file && Describe(*file, before[2].toInteger() != 0) == before;
}
