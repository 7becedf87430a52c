#include "Products/Mirell/Import/Run/CImportLedger.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Import/Run/CardClock.h"

#include <QCryptographicHash>
#include <QJsonArray>
#include <QJsonDocument>

#include <algorithm>
#include <cerrno>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype Many = 20'000; // some 6 MB

QString PathOf(const QString& source)
{
    const QByteArray name = QCryptographicHash::hash(source.toUtf8(), QCryptographicHash::Sha1).toHex();
    return orv::GetKnownFolder(orv::KnownFolder::State) + u"/Imports/"_s + QString::fromLatin1(name) + u".json"_s;
}

QString NameSource(const ImportSource& source)
{
    const auto volume = orv::FindVolume(source.path);
    return volume && !volume->discId.isEmpty() ? volume->discId + source.path.mid(volume->mountPoint.size())
                                               : source.path;
}

QString ToHex(uint64_t number)
{
    return QString::number(number, 16);
}

uint64_t FromHex(const QJsonValue& text)
{
    return text.toString().toULongLong(nullptr, 16);
}

QByteArray ToLine(const QString& path, const CImportLedger::Record& record)
{
    return QJsonDocument(QJsonArray{path, ToHex(record.size), ToHex(uint64_t(record.modified)),
                             ToHex(record.contents.high), ToHex(record.contents.low), record.target, record.backup,
                             record.hasArrived, ToHex(record.finalSize), ToHex(uint64_t(record.finalModified)),
                             record.volume, ToHex(record.finalContents.high), ToHex(record.finalContents.low)})
               .toJson(QJsonDocument::Compact)
        + '\n';
}

QByteArray ToLine(const QString& unfinished)
{
    return QJsonDocument(QJsonArray{unfinished}).toJson(QJsonDocument::Compact) + '\n';
}

} // namespace

CImportLedger::CImportLedger(const QString& source, const QString& folder)
    : m_path(PathOf(source))
    , m_folder(orv::SetTrailingSlash(folder, orv::Slash::Add))
    , m_isRead(Load())
{
}

CImportLedger::CImportLedger(const ImportSource& source)
    : CImportLedger(NameSource(source), source.path)
{
}

CImportLedger::~CImportLedger() = default;

// An import of a hundred thousand pictures that was killed has left some hundred megabytes.
bool CImportLedger::Load()
{
    const auto file = orv::OpenFile(m_path);
    if (!file)
        return file.error().code == ENOENT;
    for (QByteArray line = (*file)->readLine(); !line.isEmpty(); line = (*file)->readLine()) { // the last may be cut
        const QJsonArray parts = QJsonDocument::fromJson(line).array();
        if (parts.size() == 1) {
            const QString left = parts[0].toString();
            if (orv::CFileReplacement::IsTemporaryName(orv::ToFileBytes(orv::GetFileNamePart(left)))) {
                static_cast<void>(orv::DeleteFile(left)); // mostly it has long been renamed
                m_unfinished << left;
            }
        } else if (parts.size() >= 10) {
            // Earlier versions had no last ones.
            m_records[GetKey(parts[0].toString(), FromHex(parts[1]))]
                = {FromHex(parts[1]), orv::FileTime(FromHex(parts[2])), {FromHex(parts[3]), FromHex(parts[4])},
                    parts[5].toString(), parts[6].toString(), parts[7].toBool(), parts[10].toString(),
                    FromHex(parts[8]), orv::FileTime(FromHex(parts[9])), {FromHex(parts[11]), FromHex(parts[12])}};
        }
    }
    return (*file)->error() == QFile::NoError;
}

// Cards may be mounted elsewhere the next time.
CImportLedger::Key CImportLedger::GetKey(const QString& path, uint64_t size) const
{
    return {path.startsWith(m_folder) ? path.mid(m_folder.size()) : path, size};
}

std::optional<CImportLedger::Record> CImportLedger::Find(const ImportFile& file) const
{
    const std::lock_guard guard(m_lock);
    const auto found = m_records.constFind(GetKey(file.path, file.size));
    if (found == m_records.constEnd()
        || (found->modified != file.modified && CompareCardDates(found->modified, file.modified) == CardDate::Another))
        return {};
    return *found;
}

// Under the lock.
void CImportLedger::Append(const QByteArray& line)
{
    if (!m_file) {
        static_cast<void>(orv::CreateFolders(orv::GetParentPath(m_path)));
        auto opened = orv::OpenFile(m_path, QIODevice::WriteOnly | QIODevice::Append | QIODevice::Unbuffered);
        m_file = opened ? std::move(*opened) : std::make_unique<QFile>();
    }
    // Without it an interrupted import copies some pictures twice, and loses none.
    if (!m_file->isOpen() || m_file->write(line) != line.size())
        qWarning("what was imported can't be noted in %s", qUtf8Printable(m_path));
}

void CImportLedger::NoteUnfinished(const QStringList& paths)
{
    QByteArray lines;
    for (const QString& path : paths)
        lines += ToLine(path);
    const std::lock_guard guard(m_lock);
    m_unfinished << paths;
    Append(lines);
}

void CImportLedger::Note(const ImportFile& file, const Record& record)
{
    const std::lock_guard guard(m_lock);
    const Key key = GetKey(file.path, record.size);
    m_records[key] = record;
    Append(ToLine(key.first, record));
}

// The new folder may be on a disk that goes by the clock on the wall, too.
bool CImportLedger::Record::IsAsWeLeftIt() const
{
    const auto info = orv::GetFileInfo(target);
    const orv::FileTime date = IsFinished() ? finalModified : modified;
    return info && info->size == (finalSize ? finalSize : size)
        && (info->modified == date || CompareCardDates(info->modified, date) != CardDate::Another);
}

void CImportLedger::NoteFinal(const ImportFile& file, bool isOurWork, bool isFinished)
{
    const auto noted = Find(file);
    if (!noted || noted->IsFinished()) // what a person has made of it since isn't the import's
        return;
    const auto info = orv::GetFileInfo(noted->target);
    if (!info)
        return;
    const bool isAsItCame
        = isFinished && noted->finalSize == 0 && info->size == noted->size && info->modified == noted->modified;
    orv::Result<orv::ContentHash> contents = noted->contents;
    if (!isAsItCame)
        contents = isOurWork ? orv::HashFileOnDisk(noted->target) : orv::ContentHash();
    if (!contents)
        return;
    Record record = *noted;
    record.finalSize = info->size;
    record.finalModified = isFinished ? info->modified : orv::FileTime::None;
    record.finalContents = *contents;
    Note(file, record);
}

void CImportLedger::Forget(const ImportFile& file)
{
    const std::lock_guard guard(m_lock);
    m_records.remove(GetKey(file.path, file.size));
}

void CImportLedger::Tidy(const std::function<bool(const QString& path)>& isThere)
{
    const std::lock_guard guard(m_lock);
    m_file.reset();
    if (!m_isRead) {
        const auto ofThisImport = std::exchange(m_records, {});
        m_isRead = Load();
        m_records.insert(ofThisImport);
        if (!m_isRead && isThere) // perhaps after the import; else a new one takes its place
            return;
    }
    m_unfinished.removeIf( // else its disk was pulled, and comes back with it
        [](const QString& path) { return !orv::FileExists(path) && orv::FileExists(orv::GetParentPath(path)); });
    QByteArray lines;
    for (const QString& path : std::as_const(m_unfinished))
        lines += ToLine(path);
    std::vector<Key> away;
    const bool forgets = isThere && m_records.size() > Many; // else the card isn't asked for each
    for (auto record = m_records.cbegin(); forgets && record != m_records.cend(); ++record)
        if (const QString& path = record.key().first; !isThere(path.startsWith(u'/') ? path : m_folder + path))
            away.push_back(record.key());
    std::ranges::sort(away, std::greater(), [this](const Key& key) { return m_records[key].modified; });
    for (size_t i = Many / 2; i < away.size(); ++i)
        m_records.remove(away[i]);
    for (auto record = m_records.cbegin(); record != m_records.cend(); ++record)
        lines += ToLine(record.key().first, *record);
    if (lines.isEmpty())
        static_cast<void>(orv::DeleteFile(m_path)); // there may be none
    else if (const auto written = orv::ReplaceFile(m_path, lines); !written)
        qWarning("%s", written.error().message.c_str());
}
