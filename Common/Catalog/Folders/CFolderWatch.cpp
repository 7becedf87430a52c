#include "Common/Catalog/Folders/CFolderWatch.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CScanPause.h"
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
enum class Fate { Added, Changed, Removed, Renamed };

// Several watches may have a folder. The one that hears of a rename first follows it, and all tell of it.
class CFollowedMoves {
public:
    void Add(uint32_t cookie)
    {
        constexpr size_t Most = 10000;
        const std::lock_guard guard(m_lock);
        m_cookies.insert(cookie);
        if (m_cookies.size() > Most)
            m_cookies.erase(m_cookies.begin()); // the system counts upwards, for all programs
    }
    [[nodiscard]] bool Has(uint32_t cookie)
    {
        const std::lock_guard guard(m_lock);
        return m_cookies.contains(cookie);
    }

private:
    std::mutex m_lock; // guards the set
    std::set<uint32_t> m_cookies;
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
    std::thread thread; // last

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
        const std::vector<Event> events = TakeEvents();
        const std::set<uint32_t> moved = FollowMoves(events);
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
                    Note(*folder, event, moved.contains(event.cookie));
                }
            }
        }
        return isLost;
    }

    static void Note(Folder& folder, const Event& event, bool isFollowed)
    {
        const QString name = orv::FromFileBytes(event.name);
        if (event.mask & IN_MOVED_FROM && isFollowed)
            folder.fates.erase(name); // tells itself under its new name
        else if (event.mask & (IN_MOVED_FROM | IN_DELETE))
            folder.Note(name, Fate::Removed);
        else if (event.mask & (IN_MOVED_TO | IN_CREATE))
            folder.Note(name, isFollowed ? Fate::Renamed : Fate::Added);
        else
            folder.Note(name, Fate::Changed);
    }

    using Place = std::pair<int, std::string>; // the folder's watch and a name

    // Renames within a watched folder by other programs: the entry stays, and with it selections and ratings. Our own
    // renames have been followed already. A file that was written beside a picture and then put in its place is no
    // rename of that picture, and neither is the backup that an editor puts aside. By cookie.
    std::set<uint32_t> FollowMoves(const std::vector<Event>& events)
    {
        struct MovedFile {
            Place origin;
            bool isWritten;              // just before
            std::vector<uint32_t> moves; // by cookie
        };
        std::map<uint32_t, MovedFile> moving;
        std::map<Place, MovedFile> files; // by where they are now: in between, another one may have had the name
        std::set<Place> left, written;
        for (const Event& event : events) {
            if (!(event.mask & (IN_MOVED_FROM | IN_MOVED_TO | IN_CREATE | IN_DELETE)))
                continue;
            const Place place(event.watch, event.name);
            auto known = files.extract(place);
            if (event.mask & IN_MOVED_FROM) {
                if (known)
                    moving[event.cookie] = std::move(known.mapped());
                else if (left.insert(place).second)
                    moving[event.cookie] = {place, written.contains(place), {}};
                continue;
            }
            const auto moved = event.mask & IN_MOVED_TO ? moving.find(event.cookie) : moving.end();
            if (moved == moving.end() || moved->second.origin.first != event.watch
                || !(FindEntry(moved->second.origin) || s_followedMoves.Has(event.cookie))) {
                written.insert(place); // also by way of a file that nobody knew
                continue;
            }
            moved->second.moves.push_back(event.cookie);
            files[place] = std::move(moved->second);
        }

        std::set<uint32_t> followed;
        for (const auto& [place, file] : files) {
            Follow(file.origin, place, file.isWritten, file.moves);
            std::ranges::copy_if(file.moves, std::inserter(followed, followed.end()),
                [](uint32_t move) { return s_followedMoves.Has(move); });
        }
        return followed;
    }

    DirEntryRefCountPtr FindEntry(const Place& place)
    {
        const DirEntryRefCountPtr folder = FindFolder(place.first);
        return folder ? dataManager.GetEntryFactory().FindChildEntry(folder, orv::FromFileBytes(place.second))
                      : nullptr;
    }

    // Not when it isn't that file any more, another one has its old name, or the catalog knows one of its new name.
    // Then the contents tell whose the records are (AdoptRecords). So they do when a picture gets the name of none: an
    // editor may put it aside, and write the new one a while later, also beside it.
    void Follow(const Place& from, const Place& to, bool isWritten, const std::vector<uint32_t>& moves)
    {
        const CScanPause::CStep step; // else we may just be renaming it ourselves
        const DirEntryRefCountPtr entry = step ? FindEntry(from) : nullptr;
        if (!entry || FindEntry(to))
            return;
        const DirEntryRefCountPtr parent = entry->GetParent();
        NoteAsked(parent);
        if (orv::FileExists(entry->GetPath()))
            return;
        const QString name = orv::FromFileBytes(to.second);
        const auto isPicture = [](const QString& file) { return GetFormatFlags(file) != 0; };
        int64_t known = 0;
        if (const CDatabaseAccess* const database = dataManager.GetDatabase(); database && !entry->IsFolder())
            database->Do(CDatabaseRequestManager::GetAssetID, parent->GetFolderID(false), name, known);
        const QString path = orv::PathCombine(parent->GetPath(), name);
        if (!entry->IsFolder()
            && (known != 0 || isPicture(entry->GetName()) != isPicture(name) || IsSavedOverRenamed(*entry, path)))
            return;
        const auto info = orv::GetFileInfo(path);
        const orv::FileTime created = entry->GetCreatedTime(LoadMode::Loaded);
        if (!info || (!isWritten && created != orv::FileTime::None && created != info->created))
            return;
        for (const uint32_t move : moves)
            s_followedMoves.Add(move); // before the others can miss the entry
        dataManager.EntryRenamed(entry, path, CDataManager::RenamedBy::Others);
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
                CDirRefTable& table = fate == Fate::Added ? changes.added
                    : fate == Fate::Changed               ? changes.changed
                    : fate == Fate::Renamed               ? changes.renamed
                                                          : changes.removed;
                table.Add(dataManager.GetEntryFactory().GetChildEntry(changes.folder, name));
            }
        for (auto& [changes, fates] : reports) {
            NoteAsked(changes.folder);
            for (const CDirRefTable* looked : {&changes.added, &changes.changed, &changes.renamed, &changes.removed})
                for (const DirEntryRefCountPtr& entry : *looked)
                    if (!stop.stop_requested())
                        static_cast<CDirEntry&>(*entry).RefreshFileInfo();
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
