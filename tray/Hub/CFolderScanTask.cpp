#include "tray/Hub/CFolderScanTask.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <QDataStream>

using namespace Qt::StringLiterals;

using orv::FileTime;

namespace {

constexpr uint32_t FormatVersion = 1;
constexpr int MostFailures = 3;                            // then it waits for a change, or a day: the disk was full
constexpr uint64_t RescanTime = 24 * 3600 * 10'000'000ULL; // for files that were written over in place

QString GetStateFile()
{
    return GetKnownFolder(orv::KnownFolder::State) + u"/FolderScan"_s;
}

} // namespace

CFolderScanTask::CFolderScanTask(IIndexerControl& indexer, CFolderMonitor::Callback folderChanged)
    : m_indexer(indexer)
    , m_monitor(std::move(folderChanged))
{
    UpdateOptionsFromMirell();
}

void CFolderScanTask::UpdateOptionsFromMirell()
{
    const QString catalog = orv::GetCurrentCatalogPath();
    orv::CCrawlerOptions::SetCatalogName(catalog);
    orv::CCrawlerOptions options(QString::fromUtf16(orv::ApplicationKeyPath));
    options.Load();
    m_isEnabled = options.enabled;
    m_idleMinutes = std::clamp(options.idleTimeMinutes, 1, 120);
    if (std::exchange(m_catalog, catalog) != catalog)
        Load();
    if (std::vector<orv::ScannerFolder> chosen = options.GetFolders(); chosen != m_chosen) {
        m_chosen = std::move(chosen);
        m_monitor.ForgetAll();
        m_isOutdated = true;
    }
}

// ---- which folders there are

void CFolderScanTask::PrepareForIdle(const std::stop_token& busy)
{
    m_busy = busy;
    Folders found;
    for (const orv::ScannerFolder& chosen : m_chosen)
        Visit(chosen.folder.Path(), chosen.subFolders, found, busy);
    if (busy.stop_requested())
        return; // next time
    // What lies on a drive that is away will come back with it.
    for (auto& [path, folder] : m_folders)
        if (!found.contains(path) && !orv::FileExists(path)
            && std::ranges::any_of(m_chosen, [&](const orv::ScannerFolder& chosen) {
                   const QString place = chosen.folder.Path();
                   return orv::IsBelowFolder(path, place) && !orv::FileExists(place);
               }))
            found.insert({path, folder});
    m_folders = std::move(found);
    m_isOutdated = m_isSaved = false;
}

// Follows no link: it may lead up again.
void CFolderScanTask::Visit(const QString& path, bool withSubfolders, Folders& found, const std::stop_token& quit)
{
    const auto info = orv::GetFileInfo(path);
    if (!info || info->kind != orv::FileKind::Folder || found.contains(path) || quit.stop_requested())
        return;
    m_monitor.Watch(path); // first: nothing slips through between the two
    Folder folder;
    if (const auto known = m_folders.find(path); known != m_folders.end())
        folder = known->second;
    if (std::exchange(folder.modified, info->modified) != info->modified && folder.scanned != FileTime::None) {
        folder.changed = orv::GetTimeNow();
        folder.failures = 0;
    }
    found.insert({path, folder});
    if (!withSubfolders)
        return;
    orv::CFolderReader reader(path);
    while (!quit.stop_requested() && reader.Next())
        if (const QString name = reader.Name();
            !IsUsuallyHidden(name) && !reader.IsLink() && reader.Kind() == orv::FileKind::Folder)
            Visit(orv::PathCombine(path, name), true, found, quit);
}

void CFolderScanTask::OnFolderChanged(const CFolderMonitor::Change& change)
{
    m_isOutdated |= change.touchesFolders;
    if (const auto folder = m_folders.find(change.folder); folder != m_folders.end()) {
        folder->second.changed = orv::GetTimeNow();
        folder->second.failures = 0;
        m_isSaved = false;
    }
}

// ---- which one is next

CFolderScanTask::Folders::const_iterator CFolderScanTask::FindNext() const
{
    const auto isLongAgo = [now = orv::GetTimeNow()](FileTime time) {
        return time > now || static_cast<uint64_t>(now) - static_cast<uint64_t>(time) > RescanTime;
    };
    // Smaller comes first; nothing for a folder that isn't due.
    const auto rank = [&](const Folder& folder) -> std::optional<std::pair<int, uint64_t>> {
        if (folder.failures >= MostFailures && !isLongAgo(folder.failed))
            return {};
        const auto scanned = static_cast<uint64_t>(folder.scanned);
        if (folder.scanned == FileTime::None)
            return std::pair(1, ~static_cast<uint64_t>(folder.modified)); // the newest pictures
        if (folder.changed >= folder.scanned)
            return std::pair(0, scanned);
        if (isLongAgo(folder.scanned))
            return std::pair(2, scanned);
        return {};
    };
    auto next = m_folders.end();
    std::optional<std::pair<int, uint64_t>> best;
    for (auto folder = m_folders.begin(); folder != m_folders.end(); ++folder)
        if (const auto own = rank(folder->second); own && (!best || *own < *best)) {
            best = own;
            next = folder;
        }
    return next;
}

bool CFolderScanTask::QueryTaskToRun()
{
    if (m_isOutdated)
        PrepareForIdle(m_busy);
    return FindNext() != m_folders.end();
}

bool CFolderScanTask::LaunchTask()
{
    const auto next = FindNext();
    if (next == m_folders.end())
        return false;
    return m_indexer.Send(orv::IndexerTask::ScanFolder,
        orv::FolderScanRecord{.folder = next->first, .changed = next->second.changed}.Serialize());
}

void CFolderScanTask::OnFolderDone(const orv::FolderScanRecord& result, bool isComplete)
{
    const auto found = m_folders.find(result.folder);
    if (found == m_folders.end())
        return;
    Folder& folder = found->second;
    if (isComplete) {
        folder.scanned = result.scanned;
        folder.failures = 0;
    } else {
        ++folder.failures;
        folder.failed = orv::GetTimeNow();
    }
    m_isSaved = false;
}

// ---- kept from one start to the next

void CFolderScanTask::Save()
{
    if (std::exchange(m_isSaved, true))
        return;
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << FormatVersion << m_catalog << static_cast<quint32>(m_folders.size());
    for (const auto& [path, folder] : m_folders)
        stream << path << static_cast<quint64>(folder.modified) << static_cast<quint64>(folder.changed)
               << static_cast<quint64>(folder.scanned) << folder.failures;
    if (const auto done = orv::ReplaceFile(GetStateFile(), bytes); !done)
        qWarning("which folders are indexed isn't kept: %s", done.error().message.c_str());
}

void CFolderScanTask::Load()
{
    m_folders.clear();
    m_isOutdated = true;
    const QByteArray bytes = orv::ReadWholeFile(GetStateFile()).value_or(QByteArray());
    QDataStream stream(bytes);
    uint32_t version = 0;
    QString catalog;
    quint32 count = 0;
    stream >> version >> catalog >> count;
    if (version != FormatVersion || catalog != m_catalog)
        return;
    for (quint32 i = 0; i < count && stream.status() == QDataStream::Ok; ++i) {
        QString path;
        quint64 modified = 0, changed = 0, scanned = 0;
        Folder folder;
        stream >> path >> modified >> changed >> scanned >> folder.failures;
        folder.modified = static_cast<FileTime>(modified);
        folder.changed = static_cast<FileTime>(changed);
        folder.scanned = static_cast<FileTime>(scanned);
        if (stream.status() == QDataStream::Ok)
            m_folders[path] = folder;
    }
}
