#include "Common/Catalog/Model/MissingFiles.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Records/WaitingName.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"

#include <QSet>

#include <algorithm>
#include <cerrno>
#include <set>

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;

namespace {

// Where the catalog's built-in disks are mounted now, by the ids of their roots.
std::map<int64_t, QString> FindMountedRoots(const std::vector<CDBFolderRootRec>& roots)
{
    std::map<int64_t, QString> mounted;
    const std::map<QString, QString> disks = FindMountedDisks();
    for (const CDBFolderRootRec& root : roots)
        if (const auto disk = disks.find(root.GetDBRootPath()); disk != disks.end())
            mounted.try_emplace(root.FOLD_RT_ID, disk->second);
    return mounted;
}

struct Missing {
    CDBOrphanAssetCheckRec record;
    QString path, mountPoint;
};

std::optional<std::vector<Missing>> ReadMissing(
    const CDatabaseAccess& database, const std::function<bool(double part)>& progress)
{
    std::vector<CDBFolderRootRec> roots;
    int32_t total = 0;
    size_t passed = 0;
    if (database.Insist(Request::GetLocalFolderRootRecs, roots) != CatalogResult::Done
        || database.Insist(Request::GetAssetCount, CDBSearchCriteria{.masks = QStringLiteral("")}, total)
            != CatalogResult::Done)
        return {};
    const std::map<int64_t, QString> mounted = FindMountedRoots(roots);
    CDBIDVector rootIDs;
    for (const auto& [id, place] : mounted)
        rootIDs.Add(id);
    std::vector<Missing> found;
    if (rootIDs.IsEmpty())
        return found;

    const CatalogResult result
        = database.Ask(Request::StreamOrphanAssetCheckRecs, rootIDs, [&](std::vector<CDBOrphanAssetCheckRec>& records) {
              for (const CDBOrphanAssetCheckRec& record : records) {
                  const QString& mountPoint = mounted.at(record.rootID);
                  const QString path = orv::PathCombine(mountPoint, orv::FromStoredPath(record.path));
                  if (IsGone(path, mountPoint))
                      found.push_back({record, path, mountPoint});
              }
              passed += records.size();
              return progress(std::min(1.0, double(passed) / std::max(total, 1)));
          });
    if (result != CatalogResult::Done)
        return {};
    const std::map<int64_t, QString> stillMounted = FindMountedRoots(roots); // a disk may go while we look
    std::erase_if(found, [&](const Missing& missing) {
        const auto place = stillMounted.find(missing.record.rootID);
        return place == stillMounted.end() || place->second != missing.mountPoint;
    });
    return found;
}

// Those that were moved or renamed are known by the time at which they were born. Who copied them, and then deleted
// what had been copied, has only copies: but while others are there, these take nothing. Nor do they when nobody
// had said anything: people delete pictures, and have old copies of them.
enum class LookFor { Moved, Copies };

// Looks through the folders of a disk for files that are missing elsewhere on it.
class CMovedFiles {
public:
    CMovedFiles(CDataManager& dataManager, const std::vector<Missing>& missing, LookFor lookFor,
        std::function<bool(double part)> progress)
        : m_dataManager(dataManager)
        , m_lookFor(lookFor)
        , m_progress(std::move(progress))
    {
        const QString home = orv::WithoutLinks(orv::GetKnownFolder(orv::KnownFolder::Home));
        const QString disk = orv::FindMountPoint(home);
        for (const orv::Volume& volume : orv::GetVolumes())
            m_mountPoints.insert(volume.mountPoint);
        constexpr AssetField::Mask fields = AssetField::NAME | AssetField::FTCREATED | AssetField::ORVDBUPOFF
            | AssetField::TAGGED | AssetField::FACEEBDPD | AssetField::RATING | AssetField::InCollection
            | AssetField::SIZE | AssetField::FTMODIFIED;
        for (const auto& [record, path, mountPoint] : missing) {
            CDBAssetRec asset;
            const CatalogResult read = record.isFolder ? CatalogResult::NotFound
                                                       : dataManager.GetDatabase()->Insist(Request::GetAssetInfo,
                                                           record.assetID, fields, CDBIDVector(), asset);
            if (m_isRefused = IsBusy(read); m_isRefused)
                return;
            if (read != CatalogResult::Done
                || (lookFor == LookFor::Copies && !HoldsWork(asset) && asset.FACEEBDPD != TriState::Yes
                    && asset.RATING <= 0 && !asset.InCollection))
                continue;
            m_names.insert(GetFileName(asset));
            m_births.insert(Milliseconds(asset.FTCREATED));
            m_contents.emplace(asset.SIZE, Milliseconds(asset.FTMODIFIED));
            m_lastPlaces.insert(orv::GetParentPath(path));
            const bool waitsAtTop = orv::GetParentPath(path) == mountPoint; // for a file that may be anywhere
            m_tops.try_emplace(mountPoint == disk && (waitsAtTop || orv::IsBelowFolder(path, home)) ? home
                    : mountPoint != u"/"                                                            ? mountPoint
                                         : GetFirstFolder(path),
                mountPoint);
        }
    }

    std::optional<MovedFiles> Follow()
    {
        if (m_isRefused)
            return {};
        std::vector<QString> tops;
        for (const auto& [top, disk] : m_tops)
            if (std::ranges::none_of(m_tops, [&](const auto& other) {
                    return other.second == disk && other.first != top && orv::IsBelowFolder(top, other.first);
                }))
                tops.push_back(top);
        for (size_t i = 0; i < tops.size(); ++i) {
            if (!LookInto(tops[i], double(i) / double(tops.size()), double(i + 1) / double(tops.size())))
                return {};
            if (tops[i] == u"/")
                m_found.unread.removeIf(&IsOfSystem);
        }
        return std::move(m_found);
    }

private:
    // Some of its folders are always locked, and nobody moves pictures there. All others may hold some, also at home.
    static bool IsOfSystem(const QString& folder)
    {
        static const QStringList s_tops{u"/boot"_s, u"/etc"_s, u"/opt"_s, u"/root"_s, u"/tmp"_s, u"/usr"_s,
            u"/var/cache"_s, u"/var/lib"_s, u"/var/log"_s, u"/var/spool"_s, u"/var/tmp"_s};
        return std::ranges::any_of(s_tops, [&](const QString& top) { return orv::IsBelowFolder(folder, top); });
    }

    // "/data", since the whole system is large.
    static QString GetFirstFolder(const QString& path)
    {
        const QString first = path.left(path.indexOf(u'/', 1));
        return orv::FileExists(first) ? first : QStringLiteral("/");
    }

    [[nodiscard]] bool MayBeMissing(const QString& name, const orv::CFolderReader& reader) const
    {
        const bool hasName = m_names.contains(name);
        if (m_lookFor == LookFor::Copies)
            return hasName;
        if (!hasName && GetFormatFlags(name) == 0)
            return false;
        const auto info = reader.Info();
        return info && m_births.contains(Milliseconds(info->created))
            && (hasName || info->created != orv::FileTime::None // else the disk doesn't tell it
                || m_contents.contains({static_cast<int64_t>(info->size), Milliseconds(info->modified)}));
    }

    // What the person keeps out of the catalog gets no records.
    [[nodiscard]] bool IsExcluded(const QString& folder) const
    {
        const DirEntryRefCountPtr entry = m_dataManager.GetEntryForPath(folder);
        return entry && entry->IsExcluded();
    }

    // Answers the folders in it.
    QStringList Read(const QString& folder, bool& hasMissing)
    {
        QStringList below;
        orv::CFolderReader reader(folder);
        while (reader.Next()) {
            const QString name = reader.Name();
            if (reader.IsLink() || orv::IsHiddenName(name) || IsBackupFolderName(name))
                continue;
            if (reader.Kind() == orv::FileKind::Folder) {
                const QString path = orv::PathCombine(folder, name);
                if (m_mountPoints.contains(path)) // not even asked: it may not answer
                    continue;
                if (const auto info = reader.Info(); info ? !info->isMountPoint : info.error().code != EACCES)
                    below << path;
            } else {
                hasMissing = hasMissing || MayBeMissing(name, reader);
            }
        }
        // One that may be read but not entered tells only the names of what is in it.
        const orv::Result<>& outcome = reader.Outcome();
        if ((outcome ? !orv::GetFileInfo(folder + QStringLiteral("/.")) : outcome.error().code != ENOENT)
            && !IsUsuallyHidden(orv::GetFileNamePart(folder)) && !IsExcluded(folder))
            m_found.unread << folder;
        return below;
    }

    // The two parts of the whole are where it begins and ends. False: stopped, or the catalog refuses.
    bool LookInto(const QString& folder, double begin, double end)
    {
        if (!m_progress(begin))
            return false;
        bool hasMissing = m_lookFor == LookFor::Moved && m_lastPlaces.contains(folder);
        const QStringList below = Read(folder, hasMissing);
        if (hasMissing && !TakeFrom(folder, begin))
            return false;
        const double part = (end - begin) / double(std::max<qsizetype>(below.size(), 1));
        for (qsizetype i = 0; i < below.size(); ++i)
            if (!LookInto(below[i], begin + part * double(i), begin + part * double(i + 1)))
                return false;
        return true;
    }

    bool TakeFrom(const QString& folder, double part)
    {
        constexpr int atOnce = 64;
        const DirEntryRefCountPtr entry = m_dataManager.GetEntryForPath(folder);
        CDirRefTable files;
        if (!entry || entry->IsExcluded() || !CBrowseAndScanManager::BrowseEntry(entry, files, false))
            return true;
        files = m_lookFor == LookFor::Moved ? FindBornAt(files, m_births) : FindNewWithName(files);
        for (int first = 0; first < files.GetCount(); first += atOnce) {
            if (!m_progress(part))
                return false;
            CDirRefTable some;
            for (int i = first; i < std::min(first + atOnce, files.GetCount()); ++i)
                some.Add(files[i]);
            const CScanPause::CStep step{std::stop_token()};
            CDirRefTable refused;
            const CDirRefTable adopted = AdoptRecords(some, {}, &refused);
            m_found.count += adopted.GetCount();
            some.RemoveEntries(adopted);
            if (!refused.IsEmpty() || !ShareRecords(adopted, some))
                return false;
        }
        return true;
    }

    [[nodiscard]] CDirRefTable FindNewWithName(const CDirRefTable& files) const
    {
        CDirRefTable named = files.Filter(
            [this](const IDirEntry& entry) { return !entry.IsFolder() && m_names.contains(entry.GetName()); });
        if (!LoadFileFacts(named, {}))
            return {};
        named.LoadRecords(m_dataManager, AssetField::NAME);
        return named.Filter([](const IDirEntry& entry) { return entry.GetAssetID(LoadMode::Loaded) == 0; });
    }

    // Nothing tells which of several copies is meant, nor a copy from a file whose disk doesn't know when it was born:
    // all have then what was said. False: the catalog refuses it.
    bool ShareRecords(const CDirRefTable& adopted, const CDirRefTable& others)
    {
        const auto describe = [](const IDirEntry& file) {
            return std::tuple(file.GetName(), file.GetFileSize(LoadMode::Loaded).value_or(0),
                Milliseconds(file.GetModifiedTime(LoadMode::Loaded)));
        };
        for (const DirEntryRefCountPtr& file : adopted)
            if (m_lookFor == LookFor::Copies || file->GetCreatedTime(LoadMode::Loaded) == orv::FileTime::None)
                m_shared.try_emplace(describe(*file), file);
        for (const DirEntryRefCountPtr& file : others)
            if (const auto alike = m_shared.find(describe(*file)); alike != m_shared.end()
                && file->GetAssetID(LoadMode::Catalog) == 0 && CopyRecord(*alike->second, file) == RecordCopy::Refused)
                return false;
        return true;
    }

    CDataManager& m_dataManager;
    const LookFor m_lookFor;
    const std::function<bool(double part)> m_progress;
    std::set<uint64_t> m_births;                       // in milliseconds
    std::set<std::pair<int64_t, uint64_t>> m_contents; // sizes, and when they were changed
    QSet<QString> m_names, m_lastPlaces, m_mountPoints;
    std::map<QString, QString> m_tops; // where to begin, and the mount points of their disks
    std::map<std::tuple<QString, int64_t, uint64_t>, DirEntryRefCountPtr> m_shared;
    MovedFiles m_found;
    bool m_isRefused = false; // the catalog doesn't say what is missing
};

} // namespace

std::map<QString, QString> FindMountedDisks()
{
    std::map<QString, QString> disks;
    for (const orv::Volume& volume : orv::GetAnsweringVolumes())
        disks.try_emplace(MakeFolderRoot(volume).GetDBRootPath(), volume.mountPoint);
    return disks;
}

bool IsGone(const QString& path, const QString& mountPoint)
{
    const auto info = orv::GetFileInfo(path);
    if (info || (info.error().code != ENOENT && info.error().code != ENOTDIR))
        return false;
    QString above = orv::GetParentPath(path);
    while (!above.isEmpty() && !orv::FileExists(above))
        above = orv::GetParentPath(above);
    return orv::GetRealPath(above) && orv::FindMountPoint(above) == mountPoint;
}

std::optional<MissingFiles> FindMissingFiles(
    CDatabaseAccess& database, const std::function<bool(double part)>& progress)
{
    const auto found = ReadMissing(database, progress);
    if (!found)
        return {};
    MissingFiles missing;
    for (const auto& [record, path, mountPoint] : *found) {
        (record.isFolder ? missing.folderItemIDs : missing.assetIDs).Add(record.assetID);
        missing.paths << path;
    }
    missing.paths.sort();
    return missing;
}

std::optional<MissingFiles> FindStillMissing(
    CDatabaseAccess& database, const MissingFiles& before, const std::function<bool(double part)>& progress)
{
    std::optional<MissingFiles> missing = FindMissingFiles(database, progress);
    if (!missing)
        return {};
    missing->folderItemIDs.IntersectWith(before.folderItemIDs);
    missing->assetIDs.IntersectWith(before.assetIDs);
    missing->paths.removeIf([&](const QString& path) { return !std::ranges::binary_search(before.paths, path); });
    return missing;
}

std::optional<MovedFiles> FollowMovedFiles(CDataManager& dataManager, const std::function<bool(double part)>& progress)
{
    // On a disk that answers only afterwards, files would seem missing though nobody had looked where they went.
    if (!orv::AwaitVolumes([&] { return progress(0); }))
        return {};
    std::set<int64_t> sought;
    MovedFiles moved;
    // "Lake" may have become "Old", and "Sea" then "Lake": when those of "Sea" get their records, others are missing.
    for (auto lookFor = LookFor::Moved; lookFor == LookFor::Moved;) {
        const auto report = [&, begin = sought.empty() ? 0 : 0.5](double part) { return progress(begin + part / 2); };
        const auto missing = ReadMissing(*dataManager.GetDatabase(), [&](double part) { return report(part / 2); });
        if (!missing)
            return {};
        std::vector<Missing> added;
        std::ranges::copy_if(*missing, std::back_inserter(added),
            [&](const Missing& file) { return sought.insert(file.record.assetID).second; });
        lookFor = added.empty() ? LookFor::Copies : LookFor::Moved;
        auto found = CMovedFiles(dataManager, added.empty() ? *missing : added, lookFor, [&](double part) {
            return report((1 + part) / 2);
        }).Follow();
        if (!found)
            return {};
        moved.count += found->count;
        moved.unread = std::move(found->unread); // the last look is for those that hold work
    }
    return moved;
}

QString DescribeUnread(const MovedFiles& moved)
{
    constexpr qsizetype most = 4;
    if (moved.unread.isEmpty())
        return {};
    QStringList lines{orv::Str(281043, "These folders can't be read, so files that were moved")};
    for (const QString& folder : moved.unread.first(std::min(most, moved.unread.size())))
        lines << orv::ToDisplayName(folder);
    if (moved.unread.size() > most)
        lines << orv::Str(59113, "and %1 more").arg(moved.unread.size() - most);
    return lines.join(u'\n');
}

bool RemoveFolderFromCatalog(CDatabaseAccess& database, int64_t folderID)
{
    CDBFolderRec folder;
    if (!database.Do(Request::GetFolderInfo, folderID, folder) || !database.Do(Request::DeleteFolder, folderID, true))
        return false;
    int64_t itemID = 0;
    return folder.PRNT_ID == 0 || !database.Do(Request::GetAssetID, folder.PRNT_ID, folder.NAME, itemID)
        || database.Do(Request::DeleteAsset, itemID);
}
