#include "Products/Mirell/Online/Model/COnlineDataTree.h"

#include "Common/ArchiveFiles/CArchiveFile.h"
#include "Common/Threads/WindowsThread.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/OnlineClient/COnlineClientContext.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"

#include <cerrno>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;
using orv::Failure;
using orv::GetFileNamePart;
using orv::GetParentPath;
using orv::IsWindowsThread;
using orv::Result;

namespace {

constexpr int s_previewsAtOnce = 5, s_previewRequests = 3; // the service answers the first of them sooner
constexpr auto s_fresh = 5s;                               // a listing that a window needn't read again
constexpr std::chrono::milliseconds s_recent = 30s;

std::chrono::milliseconds GetGreatestAge(COnlineDataTree::Listing listing, size_t items)
{
    using enum COnlineDataTree::Listing;
    return listing == IsRecent ? s_recent : listing == IsCurrent ? std::min(s_recent, 1ms * int(items)) : 0ms;
}

template<typename T>
T WaitFor(std::future<T>& answered, const std::function<bool()>& goesOn, T otherwise)
{
    while (goesOn && answered.wait_for(100ms) != std::future_status::ready)
        if (!goesOn())
            return otherwise;
    return answered.get();
}

OnlineItem MakeItem(const COnlineAssetRec& asset)
{
    return {.size = asset.size,
        .modified = ParseOnlineTimeToFileTime(asset.modified),
        .created = ParseOnlineTimeToFileTime(asset.created),
        .pixels = {asset.width, asset.height}};
}

OnlineItem MakeItem(const COnlineFolderRec& folder)
{
    return {.isFolder = true,
        .isPublic = folder.access == 1,
        .folderId = folder.folderId,
        .modified = ParseOnlineTimeToFileTime(folder.modified),
        .created = ParseOnlineTimeToFileTime(folder.created)};
}

// A computer that was switched off amid an upload may come back, and goes on then.
bool IsForgotten(const QString& since)
{
    constexpr qint64 Days = 7;
    const orv::FileTime created = ParseOnlineTimeToFileTime(since);
    return created != orv::FileTime::None && orv::ToQDateTime(created).daysTo(QDateTime::currentDateTimeUtc()) > Days;
}

} // namespace

QString OnlineItem::GetVersion() const
{
    return u"%1 %2"_s.arg(FormatFileTimeAsOnlineTime(modified)).arg(size);
}

QString COnlineDataTree::GetVersion(const COnlineAssetRec& asset)
{
    return MakeItem(asset).GetVersion();
}

COnlineDataTree& COnlineDataTree::Get()
{
    static auto* const tree = new COnlineDataTree; // others may ask until the very end
    return *tree;
}

// ---- who is signed in

void COnlineDataTree::Open(COnlineClientContext& client, const QString& name)
{
    Close();
    if (!orv::FileExists(orv::GetOnlineFolder()))
        if (const auto made = orv::OpenFile(orv::GetOnlineFolder(), QIODevice::WriteOnly); !made)
            qWarning("the online storage has no place: %s", made.error().message.c_str());
    const QString user = client.GetLogin().GetUserId(), shown = QString(name).replace(u'/', u'_');
    const std::lock_guard lock(m_lock);
    m_client = &client;
    m_host = client.GetService().api.name;
    m_root = orv::PathCombine(orv::GetOnlineFolder(), IsOnlineName(shown) ? shown : user);
    m_clientRoot = GetOnlineRootPath(user);
}

void COnlineDataTree::Close()
{
    std::unordered_map<QString, Folder> folders;
    std::deque<Preview> previews;
    {
        const std::lock_guard lock(m_lock);
        ++m_session;
        m_client = nullptr;
        m_root.clear();
        m_clientRoot.clear();
        m_folders.swap(folders);
        m_previews.swap(previews);
        m_previewRequests = 0;
        m_missedPreviews.clear();
    }
    for (const auto& [path, folder] : folders)
        for (const Listed& done : folder.waiting)
            done(OnlineProblem::Cancelled);
    for (const Preview& preview : previews)
        preview.done->set_value({});
}

QString COnlineDataTree::GetRoot() const
{
    const std::lock_guard lock(m_lock);
    return m_root;
}

QString COnlineDataTree::ToClientPath(const QString& path) const
{
    const std::lock_guard lock(m_lock);
    return m_root.isEmpty() || !orv::IsBelowFolder(path, m_root) ? QString() : m_clientRoot + path.mid(m_root.size());
}

QString COnlineDataTree::FromClientPath(const QString& path) const
{
    const std::lock_guard lock(m_lock);
    return m_root.isEmpty() || !orv::IsBelowFolder(path, m_clientRoot) ? QString()
                                                                       : m_root + path.mid(m_clientRoot.size());
}

void COnlineDataTree::SetListener(std::function<void(const Change&)> listener)
{
    const std::lock_guard lock(m_lock);
    m_listener = std::move(listener);
}

void COnlineDataTree::Tell(const Change& change)
{
    std::unique_lock lock(m_lock);
    const auto listener = m_listener;
    lock.unlock();
    if (listener)
        listener(change);
}

// ---- listings

bool COnlineDataTree::Ask(const QString& folder) // under the lock
{
    const auto take = [this, session = m_session, folder](
                          const COSAccessResults& results) { TakeListing(session, folder, results); };
    return m_client->GetStorage().GetAssetsAndSubFolders(m_clientRoot + folder.mid(m_root.size()), take) != 0;
}

void COnlineDataTree::Load(const QString& path, Listing listing, Listed done)
{
    std::unique_lock lock(m_lock);
    if (!m_client || !orv::IsBelowFolder(path, m_root)) {
        lock.unlock();
        return done(OnlineProblem::SessionExpired);
    }
    Folder& folder = m_folders[path];
    const auto age = std::chrono::steady_clock::now() - folder.listed;
    if (folder.isKnown && (listing == Listing::MayBeKnown || age < GetGreatestAge(listing, folder.items.size()))) {
        lock.unlock();
        return done(OnlineProblem::None);
    }
    folder.isLate |= folder.isLoading && listing == Listing::IsAskedNow;
    folder.isLoading = folder.isLoading || Ask(path);
    if (!folder.isLoading) {
        const bool isSignedIn = m_client->GetLogin().GetSession().IsSignedIn(); // the window may not know it yet
        lock.unlock();
        return done(isSignedIn ? OnlineProblem::Name : OnlineProblem::SessionExpired);
    }
    folder.waiting.push_back(std::move(done));
}

void COnlineDataTree::TakeListing(uint64_t session, const QString& path, const COSAccessResults& results)
{
    const bool isDone = results.status == OnlineStatus::Succeeded;
    std::vector<Listed> waiting;
    Change change{.folder = path};
    {
        const std::lock_guard lock(m_lock);
        if (session != m_session)
            return; // Close has answered them
        Folder& folder = m_folders[path];
        if (std::exchange(folder.isLate, false) && isDone && Ask(path))
            return;
        folder.isLoading = false;
        folder.waiting.swap(waiting);
        if (isDone) {
            Items items;
            for (const COnlineFolderRec& each : results.folders)
                if (!GetFileNamePart(each.path).startsWith(OnlineArrivals))
                    items[GetFileNamePart(each.path)] = MakeItem(each);
                else if (IsForgotten(each.created)) // what was in it goes up anew, if anybody still wants it
                    m_client->GetStorage().DeleteOnlineFolder(each.path, {});
            for (const COnlineAssetRec& each : results.assets)
                if (!GetFileNamePart(each.path).startsWith(OnlineArrivals))
                    items[GetFileNamePart(each.path)] = MakeItem(each);
                else if (IsForgotten(each.created))
                    m_client->GetStorage().DeleteMultiOnlineAssets({each.path}, {});
            for (const auto& [name, item] : folder.items) {
                if (item.work == OnlineWork::Uploading && (item.isFolder || !item.source.isEmpty()))
                    items.try_emplace(name, item); // the service doesn't know of it yet
                if (const auto there = items.find(name); there != items.end()) {
                    there->second.work = item.work;
                    there->second.source = item.source;
                    if (there->second != item)
                        change.changed << name;
                    const bool isSame = there->second.modified == item.modified && there->second.size == item.size;
                    if (!isSame && !item.isFolder && item.modified != orv::FileTime::None)
                        m_missedPreviews << orv::PathCombine(path, name); // another picture has replaced it
                } else {
                    change.removed << name;
                    change.touchesFolders |= item.isFolder;
                    ForgetBelow(orv::PathCombine(path, name));
                }
            }
            for (const auto& [name, item] : items)
                if (!folder.items.contains(name)) {
                    change.added << name;
                    change.touchesFolders |= item.isFolder;
                }
            change.isFirst = !std::exchange(folder.isKnown, true);
            change.touchesFolders |= change.isFirst;
            folder.items.swap(items);
            folder.listed = std::chrono::steady_clock::now();
        }
    }
    const OnlineProblem problem = isDone         ? OnlineProblem::None
        : results.problem == OnlineProblem::None ? OnlineProblem::Answer
                                                 : results.problem;
    for (const Listed& done : waiting)
        done(problem);
    Tell(change);
}

OnlineProblem COnlineDataTree::LoadAndWait(const QString& folder, Listing listing, const std::function<bool()>& goesOn)
{
    auto answer = std::make_shared<std::promise<OnlineProblem>>();
    std::future<OnlineProblem> answered = answer->get_future();
    Load(folder, listing, [answer](OnlineProblem problem) { answer->set_value(problem); });
    return WaitFor(answered, goesOn, OnlineProblem::Cancelled);
}

COSAccessResults COnlineDataTree::Request(const COSAItem& request, const std::function<bool()>& goesOn)
{
    auto answer = std::make_shared<std::promise<COSAccessResults>>();
    std::future<COSAccessResults> answered = answer->get_future();
    {
        const std::lock_guard lock(m_lock);
        if (!m_client || m_client->GetStorage().Post(request, [answer](const COSAccessResults& results) {
                answer->set_value(results);
            }) == 0)
            return {.problem = OnlineProblem::SessionExpired};
    }
    return WaitFor(answered, goesOn, {.status = OnlineStatus::Cancelled, .problem = OnlineProblem::Cancelled});
}

QString COnlineDataTree::Describe(OnlineProblem problem) const
{
    const std::lock_guard lock(m_lock);
    return DescribeOnlineProblem(problem, m_host);
}

bool COnlineDataTree::IsLoading(const QString& folder) const
{
    const std::lock_guard lock(m_lock);
    const auto found = m_folders.find(folder);
    return found != m_folders.end() && found->second.isLoading;
}

bool COnlineDataTree::IsKnown(const QString& folder) const
{
    const std::lock_guard lock(m_lock);
    const auto found = m_folders.find(folder);
    return found != m_folders.end() && found->second.isKnown;
}

std::optional<COnlineDataTree::Items> COnlineDataTree::GetChildren(const QString& folder) const
{
    const std::lock_guard lock(m_lock);
    const auto found = m_folders.find(folder);
    return found == m_folders.end() || !found->second.isKnown ? std::nullopt : std::optional(found->second.items);
}

std::optional<OnlineItem> COnlineDataTree::Find(const QString& path) const
{
    const std::lock_guard lock(m_lock);
    if (path == m_root && !path.isEmpty())
        return OnlineItem{.isFolder = true};
    const auto folder = m_folders.find(GetParentPath(path));
    if (folder == m_folders.end())
        return {};
    const auto item = folder->second.items.find(GetFileNamePart(path));
    return item == folder->second.items.end() ? std::nullopt : std::optional(item->second);
}

bool COnlineDataTree::IsWorkedIn(const QString& folder) const
{
    const std::lock_guard lock(m_lock);
    return std::ranges::any_of(m_folders, [&folder](const auto& each) {
        return orv::IsBelowFolder(each.first, folder) && std::ranges::any_of(each.second.items, [](const auto& item) {
            return item.second.work != OnlineWork::None;
        });
    });
}

QString COnlineDataTree::FindById(int folderId) const
{
    const std::lock_guard lock(m_lock);
    if (folderId == 0)
        return m_root;
    for (const auto& [path, folder] : m_folders)
        for (const auto& [name, item] : folder.items)
            if (item.isFolder && item.folderId == folderId)
                return orv::PathCombine(path, name);
    return {};
}

QStringList COnlineDataTree::Filter(const QStringList& paths, bool folders) const
{
    QStringList some;
    for (const QString& path : paths)
        if (const auto item = Find(path); item && item->isFolder == folders)
            some << path;
    return some;
}

QString COnlineDataTree::FindTaken(const QString& folder, const QString& name) const
{
    const std::lock_guard lock(m_lock);
    if (const auto found = m_folders.find(folder); found != m_folders.end())
        for (const auto& [taken, item] : found->second.items)
            if (taken.compare(name, Qt::CaseInsensitive) == 0)
                return taken;
    return {};
}

// ---- changes

void COnlineDataTree::ForgetBelow(const QString& folder) // under the lock
{
    std::erase_if(m_folders,
        [&folder](const auto& each) { return each.second.waiting.empty() && orv::IsBelowFolder(each.first, folder); });
}

void COnlineDataTree::Put(const QString& path, const OnlineItem& item)
{
    Change change{.folder = GetParentPath(path)};
    {
        const std::lock_guard lock(m_lock);
        if (m_root.isEmpty())
            return;
        Folder& folder = m_folders[change.folder];
        folder.isLate |= folder.isLoading;
        const bool isNew = folder.items.insert_or_assign(GetFileNamePart(path), item).second;
        (isNew ? change.added : change.changed) << GetFileNamePart(path);
        change.touchesFolders = isNew && item.isFolder;
        if (isNew && item.isFolder && item.work == OnlineWork::Uploading)
            m_folders[path].isKnown = true; // there is only what is uploaded into it
    }
    Tell(change);
}

void COnlineDataTree::Remove(const QString& path)
{
    Change change{.folder = GetParentPath(path), .removed = {GetFileNamePart(path)}};
    {
        const std::lock_guard lock(m_lock);
        Folder& folder = m_folders[change.folder];
        folder.isLate |= folder.isLoading;
        const auto node = folder.items.extract(GetFileNamePart(path));
        if (!node)
            return;
        change.touchesFolders = node.mapped().isFolder;
        ForgetBelow(path);
    }
    Tell(change);
}

void COnlineDataTree::Move(const QString& from, const QString& to)
{
    Change change{.folder = GetParentPath(from), .movedFrom = from, .movedTo = to};
    {
        const std::lock_guard lock(m_lock);
        Folder& old = m_folders[change.folder];
        old.isLate |= old.isLoading;
        const auto node = old.items.extract(GetFileNamePart(from));
        if (!node)
            return;
        Folder& folder = m_folders[GetParentPath(to)]; // the other one may have moved in memory
        folder.isLate |= folder.isLoading;
        OnlineItem item = node.mapped();
        item.work = OnlineWork::None;
        change.touchesFolders = item.isFolder;
        folder.items.insert_or_assign(GetFileNamePart(to), item);
        ForgetBelow(from);
        ForgetBelow(to);
    }
    Tell(change);
}

void COnlineDataTree::SetWork(const QString& path, OnlineWork work)
{
    Change change{.folder = GetParentPath(path), .changed = {GetFileNamePart(path)}};
    {
        const std::lock_guard lock(m_lock);
        Folder& folder = m_folders[change.folder];
        const auto item = folder.items.find(GetFileNamePart(path));
        if (item == folder.items.end() || std::exchange(item->second.work, work) == work)
            return;
    }
    Tell(change);
}

// ---- as files

bool COnlineDataTree::Has(const QString& path)
{
    return path.size() > orv::GetOnlineFolder().size() + 1 && orv::IsBelowFolder(path, orv::GetOnlineFolder());
}

orv::FileInfo COnlineDataTree::ToFileInfo(const QString& path, const OnlineItem& item)
{
    orv::FileInfo info;
    info.kind = item.isFolder ? orv::FileKind::Folder : orv::FileKind::File;
    info.isReadOnly = !item.isFolder; // no editor can write into it
    info.size = item.size;
    info.modified = item.modified;
    info.created = item.created;
    info.device = ~uint64_t(0);
    info.inode = qHash(path);
    return info;
}

Result<orv::FileInfo> COnlineDataTree::GetInfo(const QString& path)
{
    std::optional<OnlineItem> item = Find(path);
    // Many look for sidecars and originals, in folders that mostly aren't there: the service isn't asked for those.
    const QString folder = GetParentPath(path);
    if (!item && !IsWindowsThread() && !IsKnown(folder) && Has(folder) && GetInfo(folder)
        && LoadAndWait(folder, Listing::MayBeKnown) == OnlineProblem::None)
        item = Find(path);
    return item ? Result<orv::FileInfo>(ToFileInfo(path, *item)) : Failure("not in the online storage", ENOENT);
}

Result<std::vector<COnlineDataTree::Child>> COnlineDataTree::List(const QString& path)
{
    if (!IsWindowsThread()) {
        std::unique_lock lock(m_lock);
        const auto known = m_folders.find(path);
        const bool isFresh = known != m_folders.end() && known->second.isKnown
            && std::chrono::steady_clock::now() - known->second.listed < s_fresh;
        lock.unlock();
        if (const OnlineProblem problem = LoadAndWait(path, isFresh ? Listing::MayBeKnown : Listing::IsNew);
            problem != OnlineProblem::None && !IsKnown(path)) // else people go on seeing what was there
            return Failure(Describe(problem).toStdString(), 0);
    }
    const std::optional<Items> items = GetChildren(path);
    if (!items)
        return Failure("this online folder isn't known yet", EAGAIN);
    std::vector<Child> children;
    for (const auto& [name, item] : *items)
        children.push_back({name, ToFileInfo(orv::PathCombine(path, name), item)});
    return children;
}

Result<std::unique_ptr<QFile>> COnlineDataTree::Open(const QString& /*path*/)
{
    return Failure(orv::Str(295501, "This file is in the online storage. Download it first.").toStdString(), 0);
}

// ---- small pictures

Result<std::unique_ptr<QFile>> COnlineDataTree::OpenPreview(const QString& path)
{
    const std::optional<OnlineItem> item = Find(path);
    if (item && item->work == OnlineWork::Uploading && !item->source.isEmpty())
        return orv::OpenFile(item->source);
    if (IsWindowsThread())
        return Failure("the window's thread doesn't wait", EAGAIN);
    std::future<QByteArray> answered;
    {
        const std::lock_guard lock(m_lock);
        if (!m_client || !orv::IsBelowFolder(path, m_root))
            return Failure("nobody is signed in", ENOENT);
        m_previews.push_back({m_clientRoot + path.mid(m_root.size()), std::make_shared<std::promise<QByteArray>>()});
        answered = m_previews.back().done->get_future();
        AskForPreviews();
    }
    const QByteArray bytes = answered.get();
    if (bytes.isEmpty())
        return Failure("the service has no small picture of it", ENOENT);
    Result<std::unique_ptr<QFile>> file = orv::MakeNamelessFile(uint64_t(bytes.size()), true);
    if (file && ((*file)->write(bytes) != bytes.size() || !(*file)->seek(0)))
        return Failure((*file)->errorString().toStdString(), EIO);
    return file;
}

// The last wishes first: people have scrolled on since the others.
void COnlineDataTree::AskForPreviews()
{
    while (m_client && m_previewRequests < s_previewRequests && !m_previews.empty()) {
        std::vector<Preview> batch;
        QStringList paths;
        while (batch.size() < s_previewsAtOnce && !m_previews.empty()) {
            batch.push_back(std::move(m_previews.back()));
            m_previews.pop_back();
            paths << batch.back().path;
        }
        const auto take = [this, session = m_session, batch](const COSAccessResults& results) {
            for (size_t i = 0; i < batch.size(); ++i)
                batch[i].done->set_value(i < results.miniOriginals.size() ? results.miniOriginals[i] : QByteArray());
            const std::lock_guard lock(m_lock);
            if (session != m_session)
                return;
            if (results.problem != OnlineProblem::None && results.problem != OnlineProblem::Refused)
                for (const Preview& preview : batch)
                    m_missedPreviews << m_root + preview.path.mid(m_clientRoot.size());
            --m_previewRequests;
            AskForPreviews();
        };
        if (m_client->GetStorage().GetMultiAssetsMiniOriginals(paths, take) != 0)
            ++m_previewRequests;
        else
            for (const Preview& preview : batch)
                preview.done->set_value({});
    }
}

QStringList COnlineDataTree::TakeMissedPreviews()
{
    const std::lock_guard lock(m_lock);
    return std::exchange(m_missedPreviews, {});
}
