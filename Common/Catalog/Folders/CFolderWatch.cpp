#include "Common/Catalog/Folders/CFolderWatch.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Threads/LeftThreads.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"

#include <QScopeGuard>

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <array>
#include <condition_variable>
#include <set>
#include <span>
#include <stop_token>
#include <thread>
#include <unordered_map>

using namespace std::chrono_literals;

namespace {

constexpr auto GatherTime = 100ms;   // a program that writes many files is heard once
constexpr auto CompareTime = 3000ms; // for folders that can't be watched
constexpr uint32_t Events
    = IN_CREATE | IN_MOVED_TO | IN_CLOSE_WRITE | IN_ATTRIB | IN_DELETE | IN_MOVED_FROM | IN_DELETE_SELF | IN_MOVE_SELF;

// The last thing that happened to a name counts, but a new file stays new while it is written.
enum class Fate { Added, Changed, Removed, Renamed, Exchanged };

// Several watches may have a folder. The one that hears of a rename first follows it, and all tell of it.
class CFollowedMoves {
public:
    // False when another watch was quicker with some of them: then what is left begins where those have led.
    [[nodiscard]] bool Exchange(const std::vector<uint32_t>& cookies, const std::function<void()>& exchange)
    {
        const std::lock_guard guard(m_lock);
        if (!Add(cookies, Fate::Exchanged))
            return false;
        exchange();
        return true;
    }
    [[nodiscard]] bool Rename(const std::vector<uint32_t>& cookies, const std::function<void()>& rename)
    {
        {
            const std::lock_guard guard(m_lock);
            if (!Add(cookies, Fate::Renamed))
                return false;
            m_underWay.insert(cookies.begin(), cookies.end());
        }
        rename(); // asks the disk and the catalog
        const std::lock_guard guard(m_lock);
        for (const uint32_t cookie : cookies)
            m_underWay.erase(cookie);
        m_done.notify_all();
        return true;
    }

    [[nodiscard]] std::optional<Fate> Find(uint32_t cookie)
    {
        const std::lock_guard guard(m_lock);
        const auto found = m_fates.find(cookie);
        return found == m_fates.end() ? std::nullopt : std::optional(found->second);
    }
    void WaitFor(uint32_t cookie) // until its entry has the new name
    {
        std::unique_lock guard(m_lock);
        m_done.wait(guard, [&] { return !m_underWay.contains(cookie); });
    }

private:
    bool Add(const std::vector<uint32_t>& cookies, Fate fate)
    {
        constexpr size_t Most = 100'000;
        if (std::ranges::any_of(cookies, [this](uint32_t cookie) { return m_fates.contains(cookie); }))
            return false;
        while (!m_fates.empty() && m_fates.size() + cookies.size() > Most)
            m_fates.erase(m_fates.begin()); // the system counts upwards, for all programs
        for (const uint32_t cookie : cookies)
            m_fates[cookie] = fate;
        return true;
    }

    std::mutex m_lock; // guards what follows
    std::map<uint32_t, Fate> m_fates;
    std::set<uint32_t> m_underWay;
    std::condition_variable m_done;
};
CFollowedMoves s_followedMoves;

} // namespace

class CFolderWatch::Private {
public:
    struct Folder {
        explicit Folder(DirEntryRefCountPtr folder)
            : entry(std::move(folder))
        {
        }

        DirEntryRefCountPtr entry;
        int watch = -1;           // -1: compared instead
        orv::FileTime modified{}; // of the folder, when it was last looked at; none when it was gone
        std::map<QString, Fate> fates;
        bool isGone = false, lookAgain = false;
        QStringList silent; // places for which something in it waits

        void Note(const QString& name, Fate fate)
        {
            const auto [known, isNew] = fates.try_emplace(name, fate);
            if (!isNew && !(known->second == Fate::Added && fate == Fate::Changed))
                known->second = fate;
        }
    };

    CDataManager& dataManager;
    const Callback callback;
    const int inotify = inotify_init1(IN_CLOEXEC | IN_NONBLOCK);
    const int wake = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);

    std::stop_source stop; // looked at between any two folders: nobody waits for a slow disk at the end
    std::mutex lock;       // guards what follows
    std::unordered_map<DirEntryRefCountPtr, Folder> folders;
    std::unordered_multimap<int, DirEntryRefCountPtr> watched; // by their numbers; links give a folder several entries
    std::optional<CDirRefTable> wanted;                        // in place of those that are watched
    DirEntryRefCountPtr asked;                                 // whose disk the thread may wait for
    bool isInCallback = false, hasEnded = false;
    std::condition_variable ended;
    std::chrono::steady_clock::time_point lastRead = std::chrono::steady_clock::now(); // these two are the thread's own
    bool mayBeOurs = false;                                                            // what was read
    std::thread thread;                                                                // last

    Private(CDataManager& data, Callback call)
        : dataManager(data)
        , callback(std::move(call))
    {
    }

    void Wake() const
    {
        const uint64_t one = 1;
        [[maybe_unused]] const auto written = write(wake, &one, sizeof one);
    }

    // Only on our own thread, which the end of the watch waits for. Whoever else adds folders may outlive it, and often
    // adds thousands that are known to answer.
    [[nodiscard]] bool WaitForDisk(const DirEntryRefCountPtr& folder)
    {
        NoteAsked(folder);
        return orv::WaitForDisk(folder->GetPath(), stop.get_token());
    }
    void NoteAsked(const DirEntryRefCountPtr& folder, bool inCallback = false)
    {
        const std::lock_guard guard(lock);
        asked = folder;
        isInCallback = inCallback;
    }

    // By a disk that no longer answers, once it was told to stop. Then no callback comes any more.
    [[nodiscard]] bool IsHeld(bool evenInCallback)
    {
        stop.request_stop();
        Wake();
        std::unique_lock guard(lock);
        while (!ended.wait_for(guard, 1s, [this] { return hasEnded; })) { // usually much sooner
            const DirEntryRefCountPtr folder = isInCallback && !evenInCallback ? DirEntryRefCountPtr() : asked;
            guard.unlock();
            if (folder && !orv::AnswersSoon(folder->GetPath()))
                return true;
            guard.lock();
        }
        return false;
    }

    void StartWatching(Folder& folder) const
    {
        const QString path = folder.entry->GetPath();
        const auto volume = orv::FindVolume(path); // others' changes on a share aren't told
        if (!volume || volume->type != orv::VolumeType::Remote)
            folder.watch = inotify_add_watch(inotify, orv::ToFileBytes(path).c_str(), Events | IN_ONLYDIR);
        if (const auto info = orv::GetFileInfo(path))
            folder.modified = info->modified;
    }

    // These two under the lock.
    void SetWatch(Folder& folder, int number)
    {
        const int old = std::exchange(folder.watch, number);
        if (old == number)
            return;
        if (number >= 0)
            watched.emplace(number, folder.entry);
        const auto [first, end] = watched.equal_range(old);
        if (const auto own = std::find_if(first, end, [&](const auto& one) { return one.second == folder.entry; });
            own != end)
            watched.erase(own);
        if (old >= 0 && !watched.contains(old))
            inotify_rm_watch(inotify, old);
    }
    std::vector<Folder*> FindFolders(int number)
    {
        std::vector<Folder*> found;
        for (auto [one, end] = watched.equal_range(number); one != end; ++one)
            found.push_back(&folders.at(one->second));
        return found;
    }

    struct Event {
        int watch;
        uint32_t mask, cookie;
        std::string name;
    };

    std::vector<Event> TakeEvents() const
    {
        std::vector<Event> events;
        alignas(inotify_event) std::array<char, 64 * 1024> buffer;
        for (ssize_t length; (length = read(inotify, buffer.data(), buffer.size())) > 0;)
            for (ssize_t at = 0; at < length;) {
                const auto* const event = reinterpret_cast<const inotify_event*>(buffer.data() + at);
                at += static_cast<ssize_t>(sizeof(inotify_event) + event->len);
                events.push_back({event->wd, event->mask, event->cookie, event->len ? event->name : std::string()});
            }
        return events;
    }

    // True when a folder has to be looked for.
    bool ReadEvents()
    {
        mayBeOurs = CScanPause::IsAnySince(std::exchange(lastRead, std::chrono::steady_clock::now()));
        std::vector<Event> events = TakeEvents();
        OrderExchanges(events);
        while (!FollowMoves(events)) { }
        bool isLost = false;
        const std::lock_guard guard(lock);
        for (const Event& event : events) {
            if (event.mask & IN_Q_OVERFLOW)
                for (auto& [entry, folder] : folders)
                    folder.lookAgain = true;
            for (Folder* const folder : FindFolders(event.watch)) {
                if (event.mask & (IN_DELETE_SELF | IN_MOVE_SELF | IN_UNMOUNT)) { // its entry may have followed it
                    SetWatch(*folder, -1);
                    folder->lookAgain = isLost = true;
                } else if (!event.name.empty() && !orv::CFileReplacement::IsTemporaryName(event.name)) {
                    Note(*folder, event);
                }
            }
        }
        return isLost;
    }

    void Note(Folder& folder, const Event& event) const
    {
        const QString name = orv::FromFileBytes(event.name);
        const auto followed = event.mask & IN_MOVE ? s_followedMoves.Find(event.cookie) : std::nullopt;
        if (event.mask & IN_MOVED_FROM && followed && !dataManager.GetEntryFactory().FindChildEntry(folder.entry, name))
            folder.fates.erase(name); // tells itself under its new name
        else if (event.mask & (IN_MOVED_FROM | IN_DELETE))
            folder.Note(name, Fate::Removed);
        else if (event.mask & (IN_MOVED_TO | IN_CREATE))
            folder.Note(name, followed.value_or(Fate::Added));
        else
            folder.Note(name, Fate::Changed);
    }

    using Place = std::pair<int, std::string>; // the folder's watch and a name
    static Place PlaceOf(const Event& event) { return {event.watch, event.name}; }

    // Two files that exchange their names in one step are told as if the first had gone to the second one's place and
    // back.
    void OrderExchanges(std::vector<Event>& events)
    {
        const auto isThere = [this](const Event& event) {
            const DirEntryRefCountPtr folder = FindFolder(event.watch);
            NoteAsked(folder);
            return folder && orv::FileExists(orv::PathCombine(folder->GetPath(), orv::FromFileBytes(event.name)));
        };
        for (size_t i = 0; i + 3 < events.size(); ++i) {
            const std::span<Event, 4> four(events.begin() + static_cast<std::ptrdiff_t>(i), 4);
            if (four[0].mask & IN_MOVED_FROM && four[1].mask & IN_MOVED_TO && four[2].mask & IN_MOVED_FROM
                && four[3].mask & IN_MOVED_TO && four[0].cookie == four[1].cookie && four[2].cookie == four[3].cookie
                && PlaceOf(four[0]) == PlaceOf(four[3]) && PlaceOf(four[1]) == PlaceOf(four[2]) && isThere(four[0])
                && isThere(four[1]))
                std::swap(four[1], four[2]);
        }
    }

    struct MovedFile {
        Place origin;
        bool isWritten = false;      // just before
        bool isOnto = false;         // another one, which still lay there
        std::vector<uint32_t> moves; // by cookie
    };
    // By where they are now: in between, another one may have had the name.
    using MovedFiles = std::map<Place, MovedFile>;
    using Row = std::vector<const MovedFiles::value_type*>; // each has the name that the one before it had

    // Renames within a watched folder by other programs: the entry stays, and with it selections and ratings. Our own
    // renames have been followed already. A file that was written beside a picture and then put in its place is no
    // rename of that picture, and neither is the backup that an editor puts aside. False: it has to be done again.
    bool FollowMoves(const std::vector<Event>& events)
    {
        const MovedFiles files = FindMovedFiles(events);
        std::set<Place> origins, seen;
        for (const auto& [place, file] : files)
            origins.insert(file.origin);
        for (const bool isRing : {false, true}) // which begins anywhere
            for (const auto& [first, file] : files) {
                if (seen.contains(first) || (!isRing && origins.contains(first)))
                    continue;
                Row row;
                for (auto at = files.find(first); at != files.end() && seen.insert(at->first).second;
                     at = files.find(at->second.origin))
                    row.push_back(&*at);
                if (!Follow(row))
                    return false;
            }
        return true;
    }

    // But those that are followed already.
    MovedFiles FindMovedFiles(const std::vector<Event>& events)
    {
        std::map<uint32_t, MovedFile> moving;
        MovedFiles files;
        std::set<Place> left, written, vacant;
        for (const Event& event : events) {
            if (event.mask & IN_MOVE && s_followedMoves.Find(event.cookie)) {
                NoteAsked(FindFolder(event.watch)); // the other watch may wait for it
                s_followedMoves.WaitFor(event.cookie);
                continue;
            }
            if (!(event.mask & (IN_MOVE | IN_CREATE | IN_DELETE)))
                continue;
            const Place place = PlaceOf(event);
            auto known = files.extract(place);
            const bool wasVacant = vacant.erase(place) > 0;
            if (event.mask & (IN_MOVED_FROM | IN_DELETE))
                vacant.insert(place);
            if (event.mask & IN_MOVED_FROM) {
                if (known)
                    moving[event.cookie] = std::move(known.mapped());
                else if (left.insert(place).second)
                    moving[event.cookie] = {.origin = place, .isWritten = written.contains(place)};
                continue;
            }
            const auto moved = event.mask & IN_MOVED_TO ? moving.find(event.cookie) : moving.end();
            if (moved == moving.end() || moved->second.origin.first != event.watch
                || !FindEntry(moved->second.origin)) {
                written.insert(place); // also by way of a file that nobody knew
                continue;
            }
            const DirEntryRefCountPtr other = wasVacant ? DirEntryRefCountPtr() : FindEntry(place);
            NoteAsked(FindFolder(event.watch));
            moved->second.isOnto = other && other->Exists();
            moved->second.moves.push_back(event.cookie);
            files[place] = std::move(moved->second);
        }
        return files;
    }

    DirEntryRefCountPtr FindEntry(const Place& place)
    {
        const DirEntryRefCountPtr folder = FindFolder(place.first);
        return folder ? dataManager.GetEntryFactory().FindChildEntry(folder, orv::FromFileBytes(place.second))
                      : nullptr;
    }

    // Not what we are renaming ourselves, nor what an editor does when it saves a picture.
    bool Follow(const Row& row)
    {
        const Place &from = row.back()->second.origin, &to = row.front()->first; // a ring comes back to where it began
        const bool isAlone = row.size() == 1;
        CDirRefTable entries;
        std::vector<uint32_t> moves;
        for (const auto* const file : row) {
            entries.Add(FindEntry(file->second.origin));
            moves.insert(moves.end(), file->second.moves.begin(), file->second.moves.end());
        }
        CDirRefTable settled = entries;
        const CScanPause::CStep step(settled);
        if ((isAlone && from == to) || settled.GetCount() < std::ssize(row) || !AreTheseFiles(entries, row))
            return true;

        const DirEntryRefCountPtr folder = entries[0]->GetParent(), displaced = from == to ? nullptr : FindEntry(to);
        const QString newName = orv::FromFileBytes(to.second), oldName = orv::FromFileBytes(from.second);
        const bool hasSuccessor = orv::FileExists(orv::PathCombine(folder->GetPath(), oldName));
        int64_t known = 0;
        if (const CDatabaseAccess* const database = dataManager.GetDatabase(); database && !entries[0]->IsFolder())
            database->Do(CDatabaseRequestManager::GetAssetID, folder->GetFolderID(false), newName, known);
        if (isAlone && !displaced && !hasSuccessor && known == 0) {
            return s_followedMoves.Rename(moves, [&] {
                dataManager.EntryRenamed(
                    entries[0], orv::PathCombine(folder->GetPath(), newName), CDataManager::RenamedBy::Others);
            });
        }

        if ((isAlone && row[0]->second.isOnto)
            || (hasSuccessor && (isAlone || displaced || (mayBeOurs && AreInPlace(entries)))))
            return true;
        Names names;
        for (int i = 0; i < entries.GetCount(); ++i)
            names.emplace_back(entries[i], orv::FromFileBytes(row[static_cast<size_t>(i)]->first.second));
        if (std::ranges::any_of(names, &IsOfSave))
            return true;
        if (displaced) // it goes where no file is, and is missed there
            names.emplace_back(displaced, oldName);
        return Exchange(names, moves);
    }

    bool AreTheseFiles(const CDirRefTable& entries, const Row& row)
    {
        const DirEntryRefCountPtr folder = entries[0]->GetParent();
        NoteAsked(folder);
        const auto isPicture = [](const QString& name) { return GetFormatFlags(name) != 0; };
        for (int i = 0; i < entries.GetCount(); ++i) {
            const auto& [place, file] = *row[static_cast<size_t>(i)];
            const IDirEntry& entry = *entries[i];
            const QString path = orv::PathCombine(folder->GetPath(), orv::FromFileBytes(place.second));
            const auto info = orv::GetFileInfo(path);
            // Somebody may have looked meanwhile, and know what has the old name now.
            const orv::FileTime created = mayBeOurs && !file.isWritten ? entry.GetCreatedTime() : orv::FileTime::None;
            if (!info || (created != orv::FileTime::None && created != info->created)
                || (!entry.IsFolder()
                    && (isPicture(entry.GetName()) != isPicture(path) || IsSavedOverRenamed(entry, path))))
                return false;
        }
        return true;
    }

    using Names = std::vector<std::pair<DirEntryRefCountPtr, QString>>; // new ones

    // What the catalog knows stays with the names until the contents tell whose it is (AdoptRecords).
    bool Exchange(const Names& names, const std::vector<uint32_t>& moves)
    {
        QStringList oldPaths;
        for (const auto& [entry, name] : names)
            oldPaths += entry->GetPath();
        const auto exchange = [&] {
            dataManager.GetEntryFactory().ExchangeNames(names);
            for (const auto& [entry, name] : names)
                entry->ForgetRecord();
        };
        if (!s_followedMoves.Exchange(moves, exchange))
            return false;
        for (const auto& [entry, name] : names)
            static_cast<CDirEntry&>(*entry).RefreshFileInfo();
        if (const auto& tell = BrowseHost().OnDirEntryRenamed)
            for (size_t i = 0; i < names.size(); ++i)
                tell(names[i].first, oldPaths[static_cast<qsizetype>(i)]);
        return true;
    }

    // We have exchanged the names ourselves, and the entries have followed.
    static bool AreInPlace(const CDirRefTable& entries)
    {
        return std::ranges::all_of(entries, [](const DirEntryRefCountPtr& entry) {
            const auto info = orv::GetFileInfo(entry->GetPath());
            return info && entry->GetFileSize() == static_cast<int64_t>(info->size)
                && entry->GetModifiedTime() == info->modified && entry->GetCreatedTime() == info->created;
        });
    }

    static bool IsOfSave(const Names::value_type& renamed)
    {
        const auto& [entry, newName] = renamed;
        const QString name = entry->GetName();
        return entry->IsFolder() || entry->IsArchive() || entry->IsHidden() || IsNameOfSave(name, newName)
            || IsNameOfSave(newName, name);
    }

    DirEntryRefCountPtr FindFolder(int number)
    {
        const std::lock_guard guard(lock);
        const auto found = watched.find(number);
        return found == watched.end() ? DirEntryRefCountPtr() : found->second;
    }

    // Asks the disk without the lock: a dead share answers late or never.
    void Compare()
    {
        CDirRefTable compared;
        {
            const std::lock_guard guard(lock);
            for (const auto& [entry, folder] : folders)
                if (folder.watch < 0)
                    compared.Add(entry);
        }
        for (const DirEntryRefCountPtr& entry : compared) {
            if (!WaitForDisk(entry))
                return;
            Folder now(entry);
            StartWatching(now);
            const std::lock_guard guard(lock);
            const auto found = folders.find(entry);
            if (found == folders.end()) {
                SetWatch(now, -1);
                continue;
            }
            Folder& folder = found->second;
            const bool isThere = now.modified != orv::FileTime::None;
            folder.isGone = !isThere && folder.modified != orv::FileTime::None;
            folder.lookAgain = isThere && (folder.lookAgain || now.modified != folder.modified);
            folder.modified = now.modified;
            SetWatch(folder, now.watch);
        }
    }

    void AskSilentPlaces()
    {
        std::vector<std::pair<DirEntryRefCountPtr, QStringList>> waiting;
        {
            const std::lock_guard guard(lock);
            for (const auto& [entry, folder] : folders)
                if (!folder.silent.isEmpty())
                    waiting.emplace_back(entry, folder.silent);
        }
        for (const auto& [entry, places] : waiting)
            if (!std::ranges::all_of(places, &orv::IsSilent)) {
                const std::lock_guard guard(lock);
                if (const auto found = folders.find(entry); found != folders.end()) {
                    found->second.silent.clear();
                    found->second.lookAgain = true;
                }
            }
    }

    // What we are just renaming ourselves seems to have gone until its entry has followed, and its new name seems to be
    // another picture's. Told so, a list would show it without its selection, or twice: both names are looked at again
    // with the next report.
    void KeepForLater(FolderChanges& changes)
    {
        const CDirRefTable leaving = TakeUnsettled(changes.removed);
        const CDirRefTable coming = leaving.IsEmpty() ? CDirRefTable() : TakeUnsettled(changes.added);
        const std::lock_guard guard(lock);
        const auto found = folders.find(changes.folder);
        if (found == folders.end())
            return;
        for (const auto& [entries, fate] : {std::pair(&coming, Fate::Added), std::pair(&leaving, Fate::Removed)})
            for (const DirEntryRefCountPtr& entry : *entries)
                found->second.fates.try_emplace(entry->GetName(), fate); // unless something new is known
    }
    static CDirRefTable TakeUnsettled(CDirRefTable& entries)
    {
        CDirRefTable settled = entries;
        static_cast<void>(CScanPause::CStep(settled)); // for a moment: no renaming has to wait for a report
        CDirRefTable unsettled = std::exchange(entries, settled);
        unsettled.RemoveEntries(settled);
        return unsettled;
    }

    void Report()
    {
        std::vector<std::pair<FolderChanges, std::map<QString, Fate>>> reports;
        {
            const std::lock_guard guard(lock);
            for (auto& [watchedEntry, folder] : folders)
                if (!folder.fates.empty() || folder.isGone || folder.lookAgain)
                    reports.emplace_back(FolderChanges{.folder = folder.entry,
                                             .isGone = std::exchange(folder.isGone, false),
                                             .lookAgain = std::exchange(folder.lookAgain, false)},
                        std::exchange(folder.fates, {}));
        }
        for (auto& [changes, fates] : reports) // without the lock: a window may wait for it
            for (const auto& [name, fate] : fates) {
                const DirEntryRefCountPtr entry = dataManager.GetEntryFactory().GetChildEntry(changes.folder, name);
                CDirRefTable& table = fate == Fate::Added              ? changes.added
                    : fate == Fate::Changed                            ? changes.changed
                    : fate == Fate::Renamed || fate == Fate::Exchanged ? changes.renamed
                                                                       : changes.removed;
                table.Add(entry);
                if (fate == Fate::Exchanged)
                    changes.exchanged.Add(entry);
            }
        for (auto& [changes, fates] : reports) {
            for (const CDirRefTable* looked : {&changes.added, &changes.changed, &changes.renamed, &changes.removed})
                for (const DirEntryRefCountPtr& entry : *looked) {
                    NoteAsked(entry); // a share may be mounted there
                    if (!stop.stop_requested())
                        static_cast<CDirEntry&>(*entry).RefreshFileInfo();
                }
            NoteAsked(changes.folder);
            if (stop.stop_requested())
                return;
            KeepForLater(changes);
            // Of two files that exchanged their names in one step, one seems to have gone last.
            std::set<QString> names; // a disk that ignores case also answers for what only changed its capitals
            const CDirRefTable there = changes.removed.Filter([&](const IDirEntry& entry) {
                if (entry.Exists() && names.empty())
                    for (orv::CFolderReader reader(changes.folder->GetPath()); reader.Next();)
                        names.insert(reader.Name());
                return names.contains(entry.GetName());
            });
            changes.removed.RemoveEntries(there);
            changes.added.MergeNew(there);
            // Our own copying and moving may have given the file another entry meanwhile, and tells of that itself.
            changes.added = changes.added.Filter([&](const IDirEntry& entry) {
                return entry.IsSameEntry(dataManager.GetEntryFactory().FindChildEntry(changes.folder, entry.GetName()));
            });
            NoteAsked(changes.folder, true); // before the last look: whoever then ends the watch waits for the callback
            if (stop.stop_requested())
                return;
            callback(std::move(changes));
        }
    }

    void Watch(const CDirRefTable& wantedFolders)
    {
        CDirRefTable old;
        {
            const std::lock_guard guard(lock);
            for (const auto& [entry, folder] : folders)
                old.Add(entry);
        }
        old.RemoveEntries(wantedFolders);
        for (const DirEntryRefCountPtr& entry : old)
            if (!stop.stop_requested())
                Remove(entry);
        for (const DirEntryRefCountPtr& entry : wantedFolders)
            if (!stop.stop_requested())
                Add(entry);
    }

    bool Add(const DirEntryRefCountPtr& folder)
    {
        if (folder->IsOnUnmountedVolume() || folder->GetKind() == EntryKind::PrivateFolderRoot)
            return false;
        Folder now(folder);
        StartWatching(now); // the same number for a folder that is watched already
        const std::lock_guard guard(lock);
        const auto [known, isNew] = folders.try_emplace(folder, folder);
        if (isNew || known->second.modified == orv::FileTime::None)
            known->second.modified = now.modified;
        SetWatch(known->second, now.watch);
        return isNew;
    }

    void Remove(const DirEntryRefCountPtr& folder)
    {
        const std::lock_guard guard(lock);
        if (auto known = folders.extract(folder))
            SetWatch(known.mapped(), -1);
    }

    void Run()
    {
        const auto end = qScopeGuard([this] {
            const std::lock_guard guard(lock);
            hasEnded = true;
            ended.notify_all();
        });
        std::array<pollfd, 2> files{{{wake, POLLIN, 0}, {inotify, POLLIN, 0}}};
        auto compared = std::chrono::steady_clock::now();
        while (true) {
            poll(files.data(), files.size(), static_cast<int>(CompareTime.count()));
            if (files[0].revents) {
                uint64_t count = 0;
                [[maybe_unused]] const auto got = read(wake, &count, sizeof count);
            }
            if (stop.stop_requested())
                return;
            std::unique_lock guard(lock);
            const std::optional<CDirRefTable> others = std::exchange(wanted, {});
            guard.unlock();
            if (others && !std::ranges::all_of(*others, [this](const auto& each) { return WaitForDisk(each); }))
                return;
            if (others)
                Watch(*others);
            bool isLost = false;
            if (files[1].revents) {
                poll(files.data(), 1, static_cast<int>(GatherTime.count())); // whoever wants us to stop needn't wait
                isLost = ReadEvents();
            }
            if (isLost || std::chrono::steady_clock::now() - compared >= CompareTime) {
                Compare();
                AskSilentPlaces();
                compared = std::chrono::steady_clock::now();
            }
            Report();
        }
    }
};

CFolderWatch::CFolderWatch(CDataManager& dataManager, Callback callback)
    : m_pPrivate(std::make_unique<Private>(dataManager, std::move(callback)))
{
    m_pPrivate->thread = std::thread([own = m_pPrivate.get()] { own->Run(); });
}

CFolderWatch::~CFolderWatch()
{
    if (m_pPrivate->IsHeld(false)) {
        orv::LeaveThread(std::move(m_pPrivate));
        return;
    }
    m_pPrivate->thread.join();
    close(m_pPrivate->inotify);
    close(m_pPrivate->wake);
}

bool CFolderWatch::IsHeldAtEnd()
{
    return m_pPrivate->IsHeld(true);
}

void CFolderWatch::Watch(const CDirRefTable& folders)
{
    m_pPrivate->Watch(folders);
}

void CFolderWatch::WatchSoon(CDirRefTable folders)
{
    const std::lock_guard guard(m_pPrivate->lock);
    m_pPrivate->wanted = std::move(folders);
    m_pPrivate->Wake();
}

bool CFolderWatch::Add(const DirEntryRefCountPtr& folder)
{
    return m_pPrivate->Add(folder);
}

void CFolderWatch::Remove(const DirEntryRefCountPtr& folder)
{
    m_pPrivate->Remove(folder);
}

void CFolderWatch::LookAgainOnceAnswered(const DirEntryRefCountPtr& folder, const QStringList& places)
{
    const std::lock_guard guard(m_pPrivate->lock);
    if (const auto known = m_pPrivate->folders.find(folder); known != m_pPrivate->folders.end())
        known->second.silent = places;
}
