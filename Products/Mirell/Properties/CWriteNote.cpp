#include "Products/Mirell/Properties/CWriteNote.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <QDateTime>
#include <QHash>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QUuid>

#include <algorithm>
#include <atomic>
#include <unordered_set>

using namespace Qt::StringLiterals;

namespace {

QString GetFolder()
{
    return GetKnownFolder(orv::KnownFolder::State) + u"/Unwritten texts"_s;
}

std::mutex s_lock;                       // guards the next three
std::unordered_set<CWriteNote*> s_notes; // whose texts aren't all written
std::unordered_set<QString> s_inWork;    // pictures that are being written
qint64 s_lastTime = 0;
std::atomic<bool> s_areLeftQueued = true;

constexpr int MostAttempts = 3;

// Beside the note, a line for all that happens to it: [path, mark] of a picture that an older text was written into,
// [path, true, {field: text}] of one that is about to get this text, [path] when it has it, [1] for an attempt, and
// [-1] for one that ended in order.
QString GetChangesPath(const QString& note)
{
    return note + u".changes"_s;
}

QList<QJsonArray> ReadChanges(const QString& note)
{
    QList<QJsonArray> changes;
    for (const QByteArray& line : orv::ReadWholeFile(GetChangesPath(note)).value_or(QByteArray()).split('\n'))
        if (const QJsonDocument change = QJsonDocument::fromJson(line); !change.array().isEmpty())
            changes << change.array();
    return changes;
}

int CountAttempts(const QList<QJsonArray>& changes)
{
    int count = 0;
    for (const QJsonArray& change : changes)
        count += change[0].toInt();
    return count;
}

void AddChange(const QString& note, const QJsonArray& change)
{
    if (const auto file = orv::OpenFile(GetChangesPath(note), QIODevice::WriteOnly | QIODevice::Append))
        (*file)->write(QJsonDocument(change).toJson(QJsonDocument::Compact).append('\n'));
}

// Another one as soon as anybody has written into the file or its sidecar. Cards give other inodes each time.
QString Identify(const QString& path)
{
    QString mark;
    for (const QString& file : {path, SidecarPathFor(path), path + u".xmp"_s})
        if (const auto info = orv::GetFileInfo(file))
            mark += u"%1 %2 "_s.arg(info->size).arg(static_cast<int64_t>(info->modified));
    return mark;
}

QString MakeMark(int64_t assetID)
{
    return u"record %1"_s.arg(assetID);
}

bool HasMark(const IDirEntry& file, const QString& mark)
{
    return mark == Identify(file.GetPath())
        || (file.Exists(true) && mark == MakeMark(file.GetAssetID(LoadMode::Catalog)) && IsAsCataloged(file));
}

// Their names sort them by age.
QString MakePath()
{
    const std::lock_guard guard(s_lock);
    s_lastTime = std::max(QDateTime::currentMSecsSinceEpoch(), s_lastTime + 1);
    return orv::PathCombine(GetFolder(),
        u"%1 %2.json"_s.arg(s_lastTime, 15, 10, QChar(u'0')).arg(QUuid::createUuid().toString(QUuid::WithoutBraces)));
}

QString FindDrive(const QString& path)
{
    const auto volume = orv::FindVolume(path);
    return volume ? volume->discId : QString();
}

QJsonObject ReadNote(const QString& path)
{
    return QJsonDocument::fromJson(orv::ReadWholeFile(path).value_or(QByteArray())).object();
}

// Else its texts wait for a start at which the drive is connected.
bool IsDriveThere(const QJsonObject& note)
{
    const QString path = note[u"files"][0][0].toString();
    return path.isEmpty() || (!orv::StaysSilent(path) && FindDrive(path) == note[u"drive"].toString());
}

} // namespace

CWriteNote::CWriteNote()
    : m_path(MakePath())
    , m_isLeft(false)
    , m_isKept(false)
{
    const std::lock_guard guard(s_lock);
    s_notes.insert(this);
    for (const QString& path : s_inWork)
        m_marks[path] = {};
}

CWriteNote::CWriteNote(const QString& path)
    : m_path(path)
    , m_isLeft(true)
    , m_isKept(true)
{
    const std::lock_guard guard(s_lock);
    s_notes.insert(this);
}

CWriteNote::~CWriteNote()
{
    const std::lock_guard guard(s_lock);
    s_notes.erase(this);
}

void CWriteNote::Begin(const QString& path, const QJsonObject& catalogTexts)
{
    TellNewer(path, true);
    const std::lock_guard guard(m_lock);
    AddChange(m_path, {path, true, catalogTexts});
}

void CWriteNote::End(const QString& path)
{
    TellNewer(path, false);
    const std::lock_guard guard(m_lock);
    m_marks.remove(path);
    AddChange(m_path, {path});
}

void CWriteNote::LeaveOut(const QString& path)
{
    const std::lock_guard guard(m_lock);
    m_marks.remove(path);
    AddChange(m_path, {path});
}

// They still want to be written there, also when their turn has come already in another window.
void CWriteNote::TellNewer(const QString& path, bool isInWork)
{
    const std::lock_guard guard(s_lock);
    if (isInWork)
        s_inWork.insert(path);
    else
        s_inWork.erase(path);
    for (CWriteNote* const note : s_notes)
        if (note->m_path > m_path)
            note->SetMark(path, isInWork ? QString() : Identify(path));
}

void CWriteNote::SetMark(const QString& path, const QString& mark)
{
    const std::lock_guard guard(m_lock);
    if (!m_isKept) { // it will find the picture as it is then, unless that is being written
        if (mark.isEmpty())
            m_marks[path] = mark;
        else
            m_marks.remove(path);
    } else if (const auto known = m_marks.find(path); known != m_marks.end()) {
        *known = mark;
        AddChange(m_path, {path, mark});
    }
}

CWriteNote::Picture CWriteNote::LookAt(const IDirEntry& file)
{
    const std::lock_guard guard(m_lock);
    const QString path = file.GetPath(), mark = m_marks.value(path);
    if (!m_isLeft || mark.isEmpty() || HasMark(file, mark))
        return Picture::Waits;
    return m_begun.contains(path) ? Picture::HasText : Picture::Changed;
}

bool CWriteNote::MayAddTo(const QString& path, METADATA_TAG tag, const QString& text)
{
    const std::lock_guard guard(m_lock);
    const auto begun = m_begun.constFind(path);
    return begun == m_begun.cend() || begun->value(QString::number(tag)) == QJsonValue(text);
}

void CWriteNote::CountAttempt()
{
    const std::lock_guard guard(m_lock);
    AddChange(m_path, {1});
}

void CWriteNote::Leave()
{
    const std::lock_guard guard(m_lock);
    AddChange(m_path, {-1});
}

void CWriteNote::Forget()
{
    {
        const std::lock_guard guard(s_lock);
        s_notes.erase(this);
    }
    const std::lock_guard guard(m_lock);
    m_isKept = true; // it won't be any more
    if (orv::FileExists(m_path) && !orv::DeleteFile(m_path))
        qWarning("texts that are written are still noted");
    if (const QString changes = GetChangesPath(m_path); orv::FileExists(changes) && !orv::DeleteFile(changes))
        qWarning("a list of written pictures stays");
}

void CWriteNote::Keep(const MetadataJob& job)
{
    const std::lock_guard guard(m_lock);
    if (std::exchange(m_isKept, true))
        return;
    for (const DirEntryRefCountPtr& entry : job.entries)
        if (const QString path = entry->GetPath(); !m_marks.contains(path))
            m_marks[path] = Identify(path);
    Store(job, FindDrive(job.entries[0]->GetPath()));
}

void CWriteNote::KeepForRecords(const MetadataJob& job, const std::vector<int64_t>& assetIDs)
{
    const std::lock_guard guard(m_lock);
    m_isKept = true;
    for (int i = 0; i < job.entries.GetCount(); ++i)
        m_marks[job.entries[i]->GetPath()] = MakeMark(assetIDs[static_cast<size_t>(i)]);
    CFolderRoots& roots = *job.entries[0]->GetDataManager()->GetFolderRoots();
    Store(job, roots.GetRoot(roots.FindRootOf(assetIDs[0])).DISC_ID);
}

void CWriteNote::Store(const MetadataJob& job, const QString& drive) const
{
    QJsonArray files, edits;
    for (int i = 0; i < job.entries.GetCount(); ++i) {
        const QString path = job.entries[i]->GetPath();
        if (!CPrivateFolderRoot::IsPrivate(*job.entries[i])) // it takes no text, and its name would stay here
            files << QJsonArray{path, m_marks[path], job.numbers.empty() ? i : job.numbers[static_cast<size_t>(i)]};
    }
    if (files.isEmpty())
        return;
    for (const FieldEdit& edit : job.edits)
        edits << ToJson(edit);
    const QString catalog = job.entries[0]->GetDataManager()->GetCatalogPath();
    const QJsonObject note{{u"files"_s, files}, {u"edits"_s, edits}, {u"catalog"_s, catalog}, {u"drive"_s, drive}};
    auto kept = orv::CreateFolders(GetFolder());
    if (kept)
        kept = orv::ReplaceFile(m_path, QJsonDocument(note).toJson());
    if (!kept)
        qWarning("typed texts aren't noted: %s", kept.error().message.c_str());
}

void CWriteNote::SetLeftAreQueued(bool queued)
{
    s_areLeftQueued = queued;
    s_areLeftQueued.notify_all();
}

void CWriteNote::WaitUntilLeftAreQueued()
{
    s_areLeftQueued.wait(false);
}

QStringList CWriteNote::FindLeft()
{
    const auto isInHand = [](const QString& path) {
        const std::lock_guard guard(s_lock);
        return std::ranges::any_of(s_notes, [&path](const CWriteNote* note) { return note->m_path == path; });
    };
    QStringList found;
    orv::CFolderReader folder(GetFolder());
    while (folder.Next())
        if (const QString path = orv::PathCombine(GetFolder(), folder.Name()); path.endsWith(u".json")
            && !isInHand(path) && CountAttempts(ReadChanges(path)) < MostAttempts && IsDriveThere(ReadNote(path)))
            found << path;
    found.sort();
    return found;
}

MetadataJob CWriteNote::Read(CDataManager& dataManager)
{
    const std::lock_guard guard(m_lock);
    MetadataJob job;
    const QJsonObject note = ReadNote(m_path);
    for (const QJsonValue each : note[u"files"].toArray())
        m_marks[each[0].toString()] = each[1].toString();
    for (const QJsonArray& change : ReadChanges(m_path))
        if (change.size() > 1 && change[1].isBool())
            m_begun[change[0].toString()] = change[2].toObject();
        else if (change.size() == 2)
            m_marks[change[0].toString()] = change[1].toString();
        else
            m_marks.remove(change[0].toString());
    for (const QJsonValue each : note[u"files"].toArray())
        if (const QString path = each[0].toString(); !path.isEmpty() && m_marks.contains(path)) {
            job.entries.Add(dataManager.GetEntryForPath(path));
            job.numbers.push_back(each[2].toInt());
        }
    const bool isSameCatalog = note[u"catalog"].toString() == dataManager.GetCatalogPath();
    for (const QJsonValue each : note[u"edits"].toArray())
        if (FieldEdit edit = ToFieldEdit(each.toObject());
            isSameCatalog || !IsAssignedField(edit.tag)) // that has other ids
            job.edits.push_back(std::move(edit));
    return job;
}
